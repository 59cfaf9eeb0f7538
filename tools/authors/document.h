// The authors' documents as data: what their tables list, and their examples.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace authors {

struct DocTable {
    std::string first;              // what the head's first two cells say
    std::string second;
    std::vector<std::string> about; // names in the first
    std::vector<std::vector<std::string>> rows;
};

struct DocCode {
    std::string language; // the words behind the opening fence
    std::string text;
    std::string picture; // the name of the last one before it, without folder and ending
};

struct Document {
    std::vector<DocTable> tables;
    std::vector<DocCode> codes;
    std::vector<std::string> paragraphs; // lines of text that belong together
};

Document read_document(std::string_view markdown);

// What stands between backticks.
std::vector<std::string> names_in(std::string_view cell);

} // namespace authors
