#include "app/net/identity.h"

#include "engine/base/file.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include <unistd.h>

namespace {

struct SettingsFolder : testing::Test {
    file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-identity-{}", ::getpid());
    file::fs::path path = folder / "new/share.txt";

    ~SettingsFolder() override { file::fs::remove_all(folder); }

    void write(std::string_view contents) const {
        file::fs::create_directories(path.parent_path());
        EXPECT_TRUE(file::write(path, contents));
    }
    // The file's own, and nothing else is left in its folder.
    void expect_private() const {
        EXPECT_EQ(file::fs::status(path).permissions(), file::fs::perms::owner_read | file::fs::perms::owner_write);
        EXPECT_EQ(std::distance(file::fs::directory_iterator(path.parent_path()), {}), 1);
    }
};

using Identity = SettingsFolder;
using AiSettings = SettingsFolder;

} // namespace

TEST_F(Identity, IsReadLineByLine) {
    EXPECT_EQ(share::load_identity(path), ShareIdentity());
    write("# a comment\r\nserver = https://a.example/x/// \r\n secret\t= a=b \nSecret=c\nhandle=o\nhandle=new\nemail");
    const ShareIdentity identity = share::load_identity(path);
    EXPECT_EQ(identity.server, "https://a.example/x");
    EXPECT_EQ(identity.secret, "a=b");
    EXPECT_EQ(identity.handle, "new");
    EXPECT_FALSE(identity.linked());

    ::setenv("KEPLOW_SHARE_URL", "  ", 1);
    EXPECT_EQ(share::load_identity(path).server, "https://a.example/x");
    ::setenv("KEPLOW_SHARE_URL", " http://b.example/ ", 1);
    EXPECT_EQ(share::load_identity(path).server, "http://b.example");
    EXPECT_EQ(share::load_identity(folder / "missing").server, "http://b.example");
    ::unsetenv("KEPLOW_SHARE_URL");
}

TEST_F(Identity, IsSavedForItsOwnerOnly) {
    write("");
    const file::fs::path left_over = folder / "new/share.tmp";
    ASSERT_TRUE(file::write(left_over, "cut off")); // readable for everybody
    const ShareIdentity identity{"https://a.example", "s", "Ann\r\nserver=http://evil", "a@b.example", "7"};
    ASSERT_TRUE(share::save_identity(identity, path));
    expect_private();
    EXPECT_EQ(file::read(path),
              "# Keplow sharing identity. Keep this file private: anyone with the secret can share as you.\n"
              "server=https://a.example\nsecret=s\nhandle=Annserver=http://evil\nemail=a@b.example\nuser_id=7\n");
}

TEST_F(AiSettings, ComeBackAsTheyWereSaved) {
    AiConfig config{AiProvider::Custom, "m\n1", "k\r2", "https://c.example", true, 12'345'678.0F};
    ASSERT_TRUE(ai_config::save(config, path));
    expect_private();
    EXPECT_EQ(file::read(path),
              "# Keplow AI settings. Keep this file private: it holds your API key.\nprovider=custom\n"
              "model=m1\nkey=k2\nbase_url=https://c.example\ndev_byok=true\ncredits=12345678\n");
    config.model = "m1";
    config.key = "k2";
    config.dev_byok = false;
    EXPECT_EQ(ai_config::load(path), config);
}

TEST_F(AiSettings, KeepWhatALineDoesNotSay) {
    write("provider=gemini\nprovider=Openai\ncredits=4.5\ncredits=many\n");
    const AiConfig config = ai_config::load(path);
    EXPECT_EQ(config.provider, AiProvider::Gemini);
    EXPECT_EQ(config.credits, 4.5F);
    write("\xFF\ncredits=1\n");
    EXPECT_EQ(ai_config::load(path), AiConfig());
}

TEST_F(AiSettings, SayWhatCouldNotBeSaved) {
    write("old");
    const file::fs::path temporary = folder / "new/share.tmp";
    file::fs::create_directories(temporary);
    EXPECT_EQ(ai_config::save({}, path).error(), text::format("write {}: File exists", temporary.string()));
    EXPECT_EQ(share::save_identity({}, path).error(), "File exists");
    EXPECT_EQ(file::read(path), "old");
    EXPECT_EQ(ai_config::save({}, path / "a/b").error(),
              text::format("mkdir {}: Not a directory", (path / "a").string()));
}

TEST(RandomToken, IsMadeOfSafeLetters) {
    EXPECT_EQ(random_token(0), "");
    const std::string token = random_token(4096);
    EXPECT_EQ(token.size(), 4096U);
    EXPECT_EQ(std::set<char>(token.begin(), token.end()).size(), 64U);
    EXPECT_NE(token, random_token(4096));
}
