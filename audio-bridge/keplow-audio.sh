#!/bin/sh
# Started by keplow with the sound on standard input. The bridge takes this process over, so that it has keplow for a
# parent and ends with it.
exec "${0%/*}/keplow-audio"
