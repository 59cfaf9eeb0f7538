// A Studio whose player has an account on the fake server. Nothing of it is on the disk.
#pragma once

#include "app/net/previews.h"
#include "app/studio/state.h"
#include "tests/app/net/fake_server.h"

struct LinkedStudio : StudioState {
    LinkedStudio() : StudioState("/nowhere", "/nowhere", "/nowhere") {
        identity = {.server = "https://share.example",
                    .secret = "s3",
                    .handle = "Mo",
                    .email = "mo@post.example",
                    .user_id = "u1"};
        auto [sender, receiver] = make_channel<PreviewReply>(); // no picture is fetched: that would run curl
        library.preview_request.start(std::move(receiver));
        previews_ = std::move(sender);
    }

    // A call that never ends.
    void keep_busy() {
        auto [sender, receiver] = make_channel<ServerReply>();
        server_request.start(std::move(receiver));
        held_ = std::move(sender);
    }
    // The slot's answer, once it is there.
    std::optional<ServerReply> wait_for_reply() {
        std::optional<ServerReply> reply;
        while (!reply && server_request.pending()) reply = server_request.poll();
        return reply;
    }

private:
    Sender<ServerReply> held_;
    Sender<PreviewReply> previews_;
};
