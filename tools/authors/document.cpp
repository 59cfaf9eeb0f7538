#include "tools/authors/document.h"

#include "engine/base/text.h"

#include <utility>

namespace authors {

namespace {

std::vector<std::string> cells_of(std::string_view line) {
    line = text::trim(line);
    line.remove_prefix(1);
    if (line.ends_with('|')) line.remove_suffix(1);
    std::vector<std::string> cells;
    for (const std::string_view cell : text::split(line, '|')) cells.emplace_back(text::trim(cell));
    return cells;
}

DocTable read_table(const std::vector<std::string_view>& lines, size_t& at) {
    DocTable table;
    const std::vector<std::string> head = cells_of(lines[at]);
    table.first = head[0];
    table.about = names_in(head[0]);
    if (head.size() > 1) table.second = head[1];
    for (at += 2; at < lines.size() && lines[at].starts_with('|'); ++at) table.rows.push_back(cells_of(lines[at]));
    return table;
}

DocCode read_code(const std::vector<std::string_view>& lines, size_t& at) {
    DocCode code{.language = std::string(text::trim(lines[at]).substr(3)), .text = {}, .picture = {}};
    for (++at; at < lines.size() && !text::trim(lines[at]).starts_with("```"); ++at) {
        code.text += lines[at];
        code.text += '\n';
    }
    ++at;
    return code;
}

// "![What it shows](pictures/name.png)"
std::string picture_in(std::string_view line) {
    constexpr std::string_view FOLDER = "](pictures/";
    const size_t at = line.find(FOLDER);
    if (at == line.npos) return {};
    const std::string_view name = line.substr(at + FOLDER.size());
    return std::string(name.substr(0, name.find('.')));
}

} // namespace

Document read_document(std::string_view markdown) {
    const std::vector<std::string_view> lines = text::lines(markdown);
    Document document;
    std::string picture;
    bool in_paragraph = false;
    for (size_t at = 0; at < lines.size();) {
        const std::string_view line = text::trim(lines[at]);
        const bool was_in_paragraph = std::exchange(in_paragraph, false);
        if (line.starts_with("```")) {
            document.codes.push_back(read_code(lines, at));
            document.codes.back().picture = picture;
        } else if (line.starts_with('|')) {
            document.tables.push_back(read_table(lines, at));
        } else {
            if (!line.empty() && !was_in_paragraph) document.paragraphs.emplace_back();
            if (!line.empty()) document.paragraphs.back() += std::string(line) + " ";
            if (std::string name = picture_in(line); !name.empty()) picture = std::move(name);
            in_paragraph = !line.empty();
            ++at;
        }
    }
    return document;
}

std::vector<std::string> names_in(std::string_view cell) {
    const std::vector<std::string_view> pieces = text::split(cell, '`');
    std::vector<std::string> names;
    for (size_t i = 1; i < pieces.size(); i += 2) names.emplace_back(pieces[i]);
    return names;
}

} // namespace authors
