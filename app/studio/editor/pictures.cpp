// The editor's small pictures: of the whole creation, and of each of its pieces.
#include "app/studio/editor/editor.h"

#include "app/export/thumb.h"
#include "app/studio/editor/style_sample.h"
#include "engine/ui/colours.h"

#include <algorithm>

namespace editor {

namespace {

using Pixels = std::vector<uint32_t>;

Pixels blank_picture(int width, int height) { return Pixels(static_cast<size_t>(width * height), ui::PANEL); }

// Empty when the cart can't be drawn.
Pixels whole_preview(const JsonValue& cart, int width, int height) {
    const Result<Canvas> frame = thumb::render_cart_thumbnail(json::write(cart));
    return frame ? downscale(*frame, width, height) : Pixels();
}

// --- One piece on its own ---

JsonValue hero_as_entity(const JsonValue& cart) {
    // Dresses the player up as an entity, so that the same sample drawing serves both. Without a
    // readable scale the size is 1, and a missing palette or outfit is left out rather than
    // written as null.
    const JsonValue& player = json::get(cart, "player");
    JsonObject hero = {{"name", "Hero"},
                       {"role", "npc"},
                       {"look", "figure"},
                       {"move", "still"},
                       {"size", json::lenient_f64(json::get(player, "scale")).value_or(1)}};
    for (const char* key : {"palette", "outfit"}) {
        const JsonValue& value = json::get(player, key);
        if (!value.is_null()) hero.push_back({key, value});
    }
    return hero;
}

// A single one that stands in the middle.
JsonValue posed_entity(const JsonValue& cart, uint32_t position) {
    // Works on a copy, so the cart keeps its own count, movement and place.
    JsonValue entity = json::at(json::get(cart, "entities"), position);
    edit_value(entity, {"count"}, 1);
    edit_value(entity, {"move"}, "still");
    edit_value(entity, {"at"}, JsonArray{0, 0});
    return entity;
}

// Moved to the middle, with its far end.
JsonValue centred_prop(const JsonValue& prop) {
    struct Place {
        const char* key;
        const char* origin;
    };
    constexpr Place PLACES[] = {{"x", "x"}, {"y", "y"}, {"x2", "x"}, {"y2", "y"}};
    JsonValue centred = prop;
    for (const auto& [key, origin] : PLACES) {
        const std::optional<double> place = json::lenient_f64(json::get(prop, key));
        // The origin is read from the untouched prop, not from the copy, where x may already be 0.
        // A prop from x 3 to x2 7 thus becomes 0 to 4 and keeps its length.
        if (place) edit_value(centred, {key}, *place - json::lenient_f64(json::get(prop, origin)).value_or(0));
    }
    return centred;
}

// --- Keeping them fresh ---

void refresh_whole(EditorState& state) {
    EditorState::Pictures& pictures = state.pictures;
    if (pictures.whole_revision == state.editor_revision) return;
    pictures.whole = whole_preview(state.cart, 144, 112);
    // Set even when the picture came out empty, so a cart that can't be drawn is tried once per
    // revision and not at each call.
    pictures.whole_revision = state.editor_revision;
}

// The selected piece comes first.
void refresh_grid(EditorState& state) {
    // Draws at most one picture per call, which spreads the work of a full grid over many calls.
    EditorState::Pictures& pictures = state.pictures;
    const std::vector<RemixPiece> pieces = remix::group_names(state.cart);
    // A new revision drops all the pictures. The sizes are compared too, because the code below
    // uses the same index for both lists.
    if (pictures.pieces_revision != state.editor_revision || pictures.pieces.size() != pieces.size()) {
        pictures.pieces.assign(pieces.size(), {});
        pictures.pieces_revision = state.editor_revision;
    }
    size_t next = state.cursor;
    if (next >= pieces.size() || !pictures.pieces[next].empty()) {
        // When the selected piece is already drawn, the first one without a picture is next. If
        // there is none, the search ends at the list's size, and the check below returns.
        next = static_cast<size_t>(std::ranges::find_if(pictures.pieces, &Pixels::empty) - pictures.pieces.begin());
    }
    if (next == pieces.size()) return;
    pictures.pieces[next] = piece_preview(state.cart, cart_engine(state), pieces[next], 72, 56);
}

void refresh_piece(EditorState& state) {
    EditorState::Pictures& pictures = state.pictures;
    if (pictures.piece_revision == state.editor_revision && pictures.piece_number == state.piece) return;
    const std::vector<RemixPiece> pieces = remix::group_names(state.cart);
    // Cleared first, so that a piece number beyond the list shows no picture instead of the former
    // piece's.
    pictures.piece.clear();
    if (state.piece < pieces.size()) {
        pictures.piece = piece_preview(state.cart, cart_engine(state), pieces[state.piece], 120, 94);
    }
    pictures.piece_number = state.piece;
    pictures.piece_revision = state.editor_revision;
}

} // namespace

void refresh_pictures(EditorState& state) {
    // Only the open section's picture is brought up to date; the others wait until their section
    // is opened.
    switch (state.section) {
    case EditorSection::Top: refresh_whole(state); break;
    case EditorSection::Pieces: refresh_grid(state); break;
    case EditorSection::Piece: refresh_piece(state); break;
    default: break;
    }
}

Pixels piece_preview(const JsonValue& cart, uint32_t engine, const RemixPiece& piece, int width, int height) {
    // A scene's script draws it as a whole.
    if (json::get(json::get(cart, "scene"), "script").is_string()) {
        Pixels whole = whole_preview(cart, width, height);
        // refresh_grid takes an empty picture for one that is yet to be drawn. A blank one in its
        // place keeps it from trying the same piece again and again, and from never getting to the
        // pieces behind it.
        return whole.empty() ? blank_picture(width, height) : whole;
    }
    const auto sample = [&](std::string_view prop, std::string_view entity) {
        return studio::render_style_sample(engine, prop, entity, width, height);
    };
    switch (piece.kind) {
    case RemixPiece::Kind::WholeGame: return sample("", json::write(hero_as_entity(cart)));
    case RemixPiece::Kind::Entity: return sample("", json::write(posed_entity(cart, piece.number)));
    case RemixPiece::Kind::PropKind: {
        // The first prop of the kind stands for all of them.
        const JsonValue& prop = first_prop(cart, piece.name);
        return prop.is_null() ? blank_picture(width, height) : sample(json::write(centred_prop(prop)), "");
    }
    default: return blank_picture(width, height);
    }
}

// Each pixel is the average of a block of the frame.
Pixels downscale(const Canvas& frame, int width, int height) {
    Pixels picture;
    picture.reserve(static_cast<size_t>(width * height));
    for (int row = 0; row < height; ++row) {
        const int top = row * FRAME_HEIGHT / height;
        // A block ends where the next begins, so no row is left out or used twice when shrinking:
        // 10 rows made into 4 are split at 2, 5 and 7. When the picture is taller than the frame,
        // a block could come out empty, so it gets at least one row.
        const int bottom = std::max((row + 1) * FRAME_HEIGHT / height, top + 1);
        for (int column = 0; column < width; ++column) {
            const int left = column * FRAME_WIDTH / width;
            const int right = std::max((column + 1) * FRAME_WIDTH / width, left + 1);
            picture.push_back(studio::average(frame, left, top, right, bottom));
        }
    }
    return picture;
}

} // namespace editor
