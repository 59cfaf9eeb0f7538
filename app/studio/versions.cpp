#include "app/studio/versions.h"

#include "app/studio/editor/editor.h"
#include "app/studio/state.h"

namespace server {

namespace {

std::string versions_path(std::string_view cloud_id) {
    return "/v1/drafts/" + url::encode_part(cloud_id) + "/versions";
}

} // namespace

void fetch_versions(StudioState& studio) {
    if (!studio.editor) return;
    EditorState& editor = *studio.editor;
    editor.versions.clear();
    editor.versions_request.clear();
    if (!studio.identity.has_server() || !studio.identity.linked()) {
        editor.versions_notice = "Sign in to keep versions in the cloud";
        return;
    }
    const JsonValue& cloud_id = json::get(editor.cart, "cloud_id");
    if (!cloud_id.is_string()) {
        editor.versions_notice = "Saving it to the cloud first..";
        return;
    }
    editor.versions_notice = "Loading versions..";
    editor.versions_request.start(
        ask<VersionsReply>(studio.identity, {.path = versions_path(cloud_id.text())}, parse_versions));
}

Receiver<VersionReply> fetch_version(const ShareIdentity& identity, std::string_view cloud_id, uint32_t n) {
    return ask<VersionReply>(identity, {.path = text::format("{}/{}", versions_path(cloud_id), n)},
                             [](const CallResult& result) -> VersionReply {
                                 if (!result) return std::unexpected(result.error());
                                 return json::write(json::get(*result, "cart"));
                             });
}

VersionsReply parse_versions(const CallResult& result) {
    if (!result) return std::unexpected(result.error());
    std::vector<CloudVersion> versions;
    for (const JsonValue& version : json::get(*result, "versions").items()) {
        versions.push_back({.n = number_of<uint32_t>(version, "n"),
                            .title = std::string(json::get(version, "title").text()),
                            .age_s = number_of<uint64_t>(version, "age_s")});
    }
    return versions;
}

} // namespace server
