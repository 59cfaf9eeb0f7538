// The account on the share server. An identity without a secret gets a new one with its first registration, sign-in or
// sign-up; it comes back in the reply, and only there.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <string>
#include <string_view>

struct StudioState;

// Of SignIn.
struct SignInForm {
    bool sign_up = false; // makes a new account, which needs a nickname
    std::string email;
    std::string password;
    std::string nickname;
};

namespace server {

Receiver<ServerReply> register_identity(ShareIdentity identity, std::string_view nickname);
Receiver<ServerReply> sign_in(ShareIdentity identity, std::string_view email, std::string_view password);
Receiver<ServerReply> sign_up(ShareIdentity identity, std::string_view email, std::string_view password,
                              std::string_view nickname);
// Always answers SignedOut.
Receiver<ServerReply> sign_out(const ShareIdentity& identity);
Receiver<ServerReply> delete_account(const ShareIdentity& identity, bool delete_games);
// Asks for the balance and the daily rewards. Without an account or a server, or while the slot is pending, nothing
// happens; a failure stays silent.
void refresh_account(StudioState& studio);

ServerReply parse_registered(ShareIdentity sent, const CallResult& result);
ServerReply parse_account(ShareIdentity sent, std::string_view typed_email, const CallResult& result);
ServerReply parse_me(const CallResult& result);

} // namespace server
