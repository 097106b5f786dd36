#include "common/preferences/SavedPasswordList.h"

#include "common/foundations/Encodings.h"
#include "common/preferences/PasswordCipher.h"
#include "tests/support/SavedPassword.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <thread>

namespace
{

class SavedPasswords : public testing::Test
{
protected:
    std::string Get(const std::string& server) const { return GetSavedPassword(list, server); }

    TestHome home;
    const std::string keyFile = home / "keychain.key";
    PasswordCipher cipher{keyFile};
    int saves = 0;
    SavedPasswordList list{cipher, [this] { ++saves; }};
};

} // namespace

TEST_F(SavedPasswords, AreFoundByServerAndUser)
{
    EXPECT_TRUE(list.Set("host", "anna", "one"));
    EXPECT_TRUE(list.Set("host", "ben", "two"));
    EXPECT_EQ(saves, 2);
    EXPECT_EQ(Get("host"), "one");
    EXPECT_EQ(Get("Host"), "(none)");

    std::string user = "ben", password;
    EXPECT_TRUE(list.GetWithUser("host", user, password));
    EXPECT_EQ(password, "two");
    user = "";
    EXPECT_TRUE(list.GetWithUser("host", user, password));
    EXPECT_EQ(user + " " + password, "anna one");
    user = "carl";
    EXPECT_FALSE(list.GetWithUser("host", user, password));

    EXPECT_TRUE(list.Set("host", "anna", "three")) << "a changed entry goes to the end";
    EXPECT_EQ(Get("host"), "two");
    EXPECT_EQ(list.GetEntries().size(), 2u);
    EXPECT_TRUE(list.Remove("host", "ben"));
    EXPECT_FALSE(list.Remove("host", "ben"));
    EXPECT_EQ(Get("host"), "three");
    EXPECT_EQ(saves, 3);
}

TEST_F(SavedPasswords, OutliveARestartInTheirOrder)
{
    const std::string texts[] = {"", "é", "12345678", std::string(5000, 'x')};
    for (const std::string& text : texts)
        ASSERT_TRUE(list.Set("host" + std::to_string(text.size()), "user", text));
    PasswordCipher nextCipher(keyFile);
    SavedPasswordList next(nextCipher, [] {});
    for (const SavedPasswordList::Entry& entry : list.GetEntries()) {
        EXPECT_EQ(entry.encipheredPassword.find("12345678"), std::string::npos);
        EXPECT_EQ(entry.encipheredPassword.find(Base64Encode("12345678")), std::string::npos);
        next.AddStored(entry.server, entry.username, entry.encipheredPassword);
        next.AddStored(entry.server, entry.username, "a second one");
        next.AddStored("", entry.username, entry.encipheredPassword);
    }
    ASSERT_EQ(next.GetEntries().size(), std::size(texts));
    for (const std::string& text : texts) {
        EXPECT_EQ(GetSavedPassword(next, "host" + std::to_string(text.size())), text);
    }
}

TEST_F(SavedPasswords, TheKeyIsForThisUserOnlyAndEverybodyHasAnother)
{
    const std::optional<std::string> enciphered = cipher.Encipher("password");
    struct stat status {
    };
    ASSERT_EQ(stat(keyFile.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(status.st_size, 24);
    PasswordCipher other(home / "other.key");
    EXPECT_NE(other.Encipher("password"), enciphered);
    EXPECT_NE(other.Decipher(*enciphered), "password");
}

TEST_F(SavedPasswords, WhatCannotBeDecipheredIsNotFound)
{
    list.AddStored("host", "anna", "ZGFtYWdlZA==");
    EXPECT_EQ(Get("host"), "(none)");
    list.Set("host", "ben", "good");
    EXPECT_EQ(Get("host"), "good");
}

TEST_F(SavedPasswords, WithoutAKeyTheOldPasswordStays)
{
    PasswordCipher broken(home / "no such folder/keychain.key");
    SavedPasswordList kept(broken, [this] { ++saves; });
    kept.AddStored("host", "anna", "stored");
    EXPECT_FALSE(kept.Set("host", "anna", "new"));
    ASSERT_EQ(kept.GetEntries().size(), 1u);
    EXPECT_EQ(kept.GetEntries()[0].encipheredPassword, "stored");
    EXPECT_EQ(saves, 0);
}

/// Two copies of the program that start together must not each have a key of their own.
TEST_F(SavedPasswords, OneKeyIsMadeHoweverManyAskAtOnce)
{
    std::vector<std::string> results(8);
    std::vector<std::thread> threads;
    for (std::string& result : results)
        threads.emplace_back([&] { result = PasswordCipher(keyFile).Encipher("password").value_or("none"); });
    for (std::thread& thread : threads)
        thread.join();
    for (const std::string& result : results)
        EXPECT_EQ(result, cipher.Encipher("password"));
}
