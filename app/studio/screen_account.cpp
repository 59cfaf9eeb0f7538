// Account, sign-in form and account deletion.
#include "app/studio/screens.h"

#include "app/share/site.h"
#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/keyboard.h"
#include "engine/base/text.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace studio {
namespace {

std::vector<RowSlot> draw_list(const StudioState& studio, Canvas& canvas, int y, std::span<const StudioRow> rows) {
    std::vector<RowSlot> slots = row_layout(y, rows);
    draw_rows(canvas, rows, slots, studio.selection);
    return slots;
}

std::string form_row(std::string_view name, std::string_view value) {
    return text::format("{}: {}", name, value.empty() ? "Not set" : value);
}

std::vector<StudioRow> delete_account_rows(bool delete_games) {
    return {
        {text::format("[{}] Also delete my published games", delete_games ? "✓" : " "),
         "Unchecked: shared games stay online anonymously"},
        {"Permanently Delete Account", "Removes your email, profile & remaining credits"},
        {"Cancel (Back)", ""},
    };
}

// What is wrong with the form; empty: nothing.
std::string_view form_error(const SignInForm& form, const ShareIdentity& identity) {
    const std::string_view email = text::trim(form.email);
    if (!email.contains('@') || !email.contains('.')) return "Enter a valid email address";
    if (form.password.size() < 8) return "Password must be at least 8 characters";
    if (form.sign_up && text::trim(form.nickname).size() < 2) return "Nickname must be 2 to 16 characters";
    if (!identity.has_server()) return "Account server isn't connected in this build yet";
    return "";
}

} // namespace

// --- Rows ---

std::vector<StudioRow> account_rows(const StudioState& studio) {
    const ShareIdentity& identity = studio.identity;
    std::vector<StudioRow> rows;
    if (identity.linked()) {
        rows.push_back({text::format("Sign Out ({})", text::ellipsize(identity.handle, 20)),
                        text::ellipsize(identity.email, 44)});
    } else {
        rows.push_back({"Sign In / Sign Up", "Free credits to make games & Zumlets"});
    }
    rows.push_back({"Credit Shop ->", text::format("Balance {} cr", studio.ai_config.credits)});
    rows.push_back({"Pair a handheld", "Get a 6-digit code to type on your Miyoo"});
    if (identity.linked()) rows.push_back({"Delete Account", "Permanently remove your account & data"});
    rows.push_back({"Back", ""});
    return rows;
}

std::vector<StudioRow> sign_in_rows(const SignInForm& form) {
    const size_t password_length = std::min<size_t>(text::char_count(form.password), 16);
    std::vector<StudioRow> rows = {
        {text::format("Mode: ◂ {} ▸", form.sign_up ? "SIGN UP" : "SIGN IN"), ""},
        {form_row("Email", text::ellipsize(form.email, 36)), ""},
        {form_row("Password", text::bullets(password_length)), ""},
    };
    if (form.sign_up) rows.push_back({form_row("Nickname", form.nickname), ""});
    rows.push_back({form.sign_up ? "Create Account ->" : "Sign In ->", ""});
    rows.push_back({"Back", ""});
    return rows;
}

// --- Screens ---

void draw_account(const StudioState& studio, Canvas& canvas) {
    draw_list(studio, canvas, 38, account_rows(studio));
    if (studio.notice.empty()) {
        font::draw_text(canvas, 24, 198, "Free daily +0.5 cr when empty · 7-day streak +3 cr", ui::GREY);
        font::draw_text(canvas, 24, 210, text::format("Privacy & terms: {}/privacy", SITE_HOST), ui::GREY);
    } else {
        draw_message(canvas, 194, studio.notice, 3, ui::BLUE);
    }
    draw_hints(canvas, {{{U'A', "Select"}, {U'B', "Back"}}});
}

void draw_sign_in(const StudioState& studio, Canvas& canvas) {
    const std::vector<RowSlot> slots = draw_list(studio, canvas, 38, sign_in_rows(studio.form));
    const int y = std::clamp(slots.back().y + slots.back().height + 6, 188, 234);
    const std::string& message = studio.status.empty() ? studio.notice : studio.status;
    draw_message(canvas, y, message, 2, message.ends_with("..") ? ui::BLUE : ui::RED);
    draw_hints(canvas, {{{U'A', "Select"}, {U'B', "Back"}}});
}

void draw_delete_account(const StudioState& studio, Canvas& canvas) {
    font::draw_text(canvas, 24, 38, "Permanently deletes your email, login, and credits.", ui::INK);
    font::draw_text(canvas, 24, 50, "Cannot be undone. Published games stay in the Online", ui::GREY);
    font::draw_text(canvas, 24, 61, "Library anonymously unless you check the box below.", ui::GREY);
    draw_list(studio, canvas, 84, delete_account_rows(studio.delete_games));
    draw_message(canvas, 198, studio.notice, 2, ui::RED);
    draw_hints(canvas, {{{U'A', "Select"}, {U'B', "Cancel"}}});
}

// --- Actions ---

void submit_auth_form(StudioState& studio) {
    const SignInForm& form = studio.form;
    if (const std::string_view error = form_error(form, studio.identity); !error.empty()) {
        studio.notice = error;
        return;
    }
    if (request_busy(studio)) return;
    const std::string_view email = text::trim(form.email);
    if (form.sign_up) {
        studio.status = "Creating account..";
        studio.server_request.start(server::sign_up(studio.identity, email, form.password, text::trim(form.nickname)));
    } else {
        studio.status = "Signing in..";
        studio.server_request.start(server::sign_in(studio.identity, email, form.password));
    }
}

bool save_identity(StudioState& studio, std::string success) {
    const Result<> saved = share::save_identity(studio.identity, studio.ai_dir / "share.txt");
    studio.notice = saved ? std::move(success) : text::format("Couldn't save share key: {}", saved.error());
    return saved.has_value();
}

void save_ai_config(const StudioState& studio) {
    (void)ai_config::save(studio.ai_config, studio.ai_dir / "config.txt"); // the server tells the balance again
}

} // namespace studio
