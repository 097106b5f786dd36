#include "common/foundations/URL.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

TEST(URL, PartsAreUnescapedAndEscapedAgain)
{
    struct {
        const char *text, *user, *password, *host;
        int port;
        const char *directory, *fileName, *query;
    } cases[] = {
        {"http://host", "", "", "host", 80, "", "", ""},
        {"sftp://host:2222/a/b%20c/d.mov", "", "", "host", 2222, "/a/b c/", "d.mov", ""},
        {"ftp://me:p%40%2Fss@host/x", "me", "p@/ss", "host", 21, "/", "x", ""},
        {"https://[2001:db8::1]:8443/a/", "", "", "2001:db8::1", 8443, "/a/", "", ""},
        {"https://host/a%2Bb%20c%23d%3Fe.mov", "", "", "host", 443, "/", "a+b c#d?e.mov", ""},
        {"https://b.s3.amazonaws.com/k?Signature=a%2Bb%2F%3D&x=%zz", "", "", "b.s3.amazonaws.com", 443, "/",
         "k", "Signature=a%2Bb%2F%3D&x=%zz"},
        {"s3://bucket/dir/", "", "", "bucket", 0, "/dir/", "", ""},
    };
    for (const auto& c : cases) {
        URL url;
        EXPECT_TRUE(url.Parse(c.text)) << c.text;
        EXPECT_EQ(url.user, c.user) << c.text;
        EXPECT_EQ(url.password, c.password) << c.text;
        EXPECT_EQ(url.host, c.host) << c.text;
        EXPECT_EQ(url.port, c.port) << c.text;
        EXPECT_EQ(url.directory, c.directory) << c.text;
        EXPECT_EQ(url.fileName, c.fileName) << c.text;
        EXPECT_EQ(url.query, c.query) << c.text;
        EXPECT_EQ(url.ToString(true), c.text);
        EXPECT_EQ(URL(url.ToString(true)), url) << c.text;
    }
}

TEST(URL, WhatPeopleType)
{
    EXPECT_EQ(URL("ftp://me:a@b:c@host/x").password, "a@b:c");
    EXPECT_EQ(URL("http://host/a+b%zz.mov#part").fileName, "a+b%zz.mov");
    EXPECT_EQ(URL("http://host/a b+c").ToString(), "http://host/a%20b%2Bc");
    EXPECT_EQ(URL("HTTP://host:80/x").ToString(), "HTTP://host/x");
    EXPECT_EQ(URL("http://host?a=b").query, "a=b");
    EXPECT_EQ(URL("http://me:secret@host/a?b").ToString(false, false), "http://host/a");
}

TEST(URL, WhatIsNoAddressLeavesOnlyTheScheme)
{
    for (const char* text : {"http://", "http:/host", "http://:80/x", "http://host:0/", "http://host:65536/",
                             "http://host:8x/", "http://[::1/", "http://me:secret@/x"}) {
        URL url("ftp://me:secret@host/a/b?c");
        EXPECT_FALSE(url.Parse(text)) << text;
        URL expected;
        expected.SetScheme("http");
        EXPECT_EQ(url, expected) << text;
        EXPECT_TRUE(url.IsEmpty());
    }
    for (const char* text : {"", "host/path", "/media/a:b://c", "C:\\media"})
        EXPECT_FALSE(URL().Parse(text)) << text;
}

TEST(URL, TheLogInStaysWhenTheAddressHasNone)
{
    URL url("ftp://me:secret@host/a");
    EXPECT_TRUE(url.Parse("ftp://other/b"));
    EXPECT_EQ(url.ToString(true), "ftp://me:secret@other/b");
}

TEST(URL, ServersAndPlaces)
{
    EXPECT_EQ(URL("sftp://me:x@host:22/a").GetServerAddress(), "sftp://host/");
    EXPECT_EQ(URL("sftp://host:2222/a").GetServerAddress(), "sftp://host:2222/");
    EXPECT_EQ(URL("s3://bucket:99/a").GetServerAddress(), "s3://bucket/");
    EXPECT_EQ(URL("ftp://").GetServerAddress(), "ftp://");
    EXPECT_EQ(URL("http://HOST").GetHostAndPath(), URL("http://host/").GetHostAndPath());
    EXPECT_NE(URL("http://host/a").GetHostAndPath(), URL("http://host/A").GetHostAndPath());
    EXPECT_TRUE(URL("FaspEx://host").IsSupportedScheme());
    EXPECT_FALSE(URL("file:///etc/passwd").IsSupportedScheme());
}

TEST(URL, PathsAreTakenBackAsTheyAreShown)
{
    URL url("sftp://host/old?query");
    url.directory = "/a%20b/c#d/";
    url.SetFileName("e+f");
    EXPECT_EQ(url.GetPath(), "/a%20b/c#d/e+f");
    EXPECT_EQ(URL(url.ToString()).GetPath(), url.GetPath());

    url.SetFileName("/");
    url.SetPort(0);
    EXPECT_EQ(url.fileName, "e+f");
    EXPECT_EQ(url.port, 22);
    url.SetHostFromText("SFTP://other");
    EXPECT_EQ(url.host, "other");
}

TEST(URL, ChildrenMayHaveAnyName)
{
    for (const char* name : {"100% #1?.mov", "a+b", "é", "a/b"}) {
        const URL file = URL("http://me:x@host/dir/?C=N").Child(name, false);
        EXPECT_EQ(file.fileName, name);
        EXPECT_EQ(file.directory, "/dir/");
        EXPECT_EQ(URL(file.ToString(true)), file);
    }
    EXPECT_EQ(URL("http://host/dir").Child("sub", true).GetPath(), "/dir/sub/");
    EXPECT_EQ(URL("http://host").Child("sub", true).GetPath(), "/sub/");
}

TEST(URL, Queries)
{
    EXPECT_THAT(URL("http://host/?a=1%262&b=x+y&c&d=").GetQueryParameters(),
                ElementsAre(Pair("a", "1&2"), Pair("b", "x y"), Pair("d", "")));
    EXPECT_THAT(URL::GetLastPathSegmentAndQuery("scheme://join/a%20b?x=/?y"), Pair("a%20b", "x=/?y"));
    EXPECT_THAT(URL::GetLastPathSegmentAndQuery("scheme://join/key"), Pair("key", ""));
}
