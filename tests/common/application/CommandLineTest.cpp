#include "common/application/CommandLine.h"

#include "common/preferences/Preferences.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <sstream>

namespace
{

struct Parsed {
    explicit Parsed(std::vector<std::string> words) : arguments(std::move(words))
    {
        arguments.insert(arguments.begin(), "quorvane");
        std::vector<char*> list;
        for (std::string& argument : arguments)
            list.push_back(argument.data());
        list.push_back(nullptr);
        code = line.Parse(static_cast<int>(arguments.size()), list.data(), output, errors);
    }

    std::vector<std::string> arguments;
    CommandLine line;
    std::ostringstream output, errors;
    int code;
};

} // namespace

TEST(CommandLine, TakesItsOptions)
{
    const Parsed parsed({"-u", "anna", "--password=secret", "-j", "a1b2", "--server", "host", "-a", "/a/../b",
                         "--add=film.mov", "-o", "x.qvj", "--add-script", "Name=cmd --x=1", "--script-event",
                         "3", "--remove-script", "Old"});
    EXPECT_EQ(parsed.code, CommandLine::GoOn) << parsed.errors.str();
    EXPECT_EQ(parsed.line.username, "anna");
    EXPECT_EQ(parsed.line.password, "secret");
    EXPECT_EQ(parsed.line.join, "a1b2");
    EXPECT_EQ(parsed.line.server, "host");
    const std::string here = std::filesystem::current_path().string();
    EXPECT_EQ(parsed.line.add, (std::vector<std::string>{"/b", here + "/film.mov"}));
    EXPECT_EQ(parsed.line.open, here + "/x.qvj");
    ASSERT_EQ(parsed.line.addScripts.size(), 1u);
    EXPECT_EQ(parsed.line.addScripts[0], std::pair(std::string("Name"), std::string("cmd --x=1")));
    EXPECT_EQ(parsed.line.scriptEvent, 3);
    EXPECT_EQ(parsed.line.removeScripts, std::vector<std::string>{"Old"});
    for (const std::string& argument : parsed.arguments)
        EXPECT_EQ(argument.find("secret"), std::string::npos) << "other users can list it";
}

TEST(CommandLine, ErrorsTellOneLineAndTheUsage)
{
    const std::vector<std::string> wrong[] = {
        {"--unknown"},          {"-x"},
        {"film.mov"},           {"--username"},
        {"--username="},        {"--password=secret"},
        {"--script-event=6"},   {"--script-event=1x"},
        {"--add-script=name"},  {"--add-script==command"},
        {"--add-script=name="}, {"uri:quorvane://session/a", "--add=b"}};
    for (const std::vector<std::string>& words : wrong) {
        const Parsed parsed(words);
        EXPECT_EQ(parsed.code, 2) << words[0];
        EXPECT_TRUE(parsed.output.str().empty());
        EXPECT_TRUE(parsed.errors.str().starts_with("quorvane: "));
        EXPECT_NE(parsed.errors.str().find("\nUsage: "), std::string::npos);
        EXPECT_EQ(parsed.errors.str().find("secret"), std::string::npos);

        std::vector<std::string> quiet = words;
        quiet.push_back("--nohelp");
        if (words[0] == "--username")
            continue; // it would take the option for its value
        const std::string error = Parsed(quiet).errors.str();
        EXPECT_EQ(error.find('\n'), error.size() - 1) << error;
    }
}

TEST(CommandLine, TheDesktopNamesALinkOrASessionFileAlone)
{
    EXPECT_EQ(Parsed({"quorvane://session/a1b2"}).line.uri, "quorvane://session/a1b2");
    EXPECT_EQ(Parsed({"/shots/day 1.qvj"}).line.open, "/shots/day 1.qvj");
    EXPECT_TRUE(Parsed({"/shots/day 1.qvj"}).line.isFileAlone);
    EXPECT_EQ(Parsed({"file:///shots/a+b%201.qvj"}).line.open, "/shots/a+b 1.qvj");
    const std::string film = std::filesystem::temp_directory_path().string();
    EXPECT_EQ(Parsed({film, "file://" + film}).line.add, std::vector(2, film)) << "or media";
    EXPECT_TRUE(Parsed({film}).line.isFileAlone);
    EXPECT_FALSE(Parsed({film, "--username=anna"}).line.isFileAlone);
    const Parsed secret({"quorvane://session/a1b2?password=secret"});
    EXPECT_EQ(secret.arguments[1].find("secret"), std::string::npos) << "other users can list it";
}

TEST(CommandLine, HelpAndUris)
{
    const Parsed help({"-u", "anna", "--help"});
    EXPECT_EQ(help.code, 0);
    EXPECT_TRUE(help.output.str().starts_with("Usage: "));
    EXPECT_TRUE(help.errors.str().empty());

    const Parsed uri({"uri:quorvane://session/a1b2?x=-y"});
    EXPECT_EQ(uri.code, CommandLine::GoOn);
    EXPECT_EQ(uri.line.uri, "quorvane://session/a1b2?x=-y");
    const Parsed menu({"uri:"}); // how a desktop's menu starts the program
    EXPECT_EQ(menu.code, CommandLine::GoOn);
    EXPECT_TRUE(menu.line.uri.empty());
}

TEST(CommandLine, ScriptsAndServersBecomePreferences)
{
    const TestHome home;
    Preferences preferences;
    for (const char* name : {"Old", "Kept", "Changed", "Old"}) {
        preferences.userScripts.emplace_back();
        preferences.userScripts.back().SetName(name);
    }
    Parsed({"--remove-script=Old", "--add-script=Changed=new", "--add-script=Added=more", "--script-event=5",
            "--server=host"})
        .line.ApplyTo(preferences);
    ASSERT_EQ(preferences.userScripts.size(), 3u);
    EXPECT_EQ(preferences.userScripts[0].GetName(), "Kept");
    EXPECT_EQ(preferences.userScripts[1].GetCommand(), "new");
    EXPECT_EQ(preferences.userScripts[2].GetName(), "Added");
    EXPECT_TRUE(preferences.userScripts[2].IsTriggerEventEnabled());
    EXPECT_EQ(preferences.userScripts[2].GetTriggerEvent(), PeriodicEvent);
    EXPECT_FALSE(preferences->UsingDefaultServers);
    EXPECT_EQ(std::string(preferences->PrimaryAlternateServer), "host");
    EXPECT_EQ(std::string(preferences->SecondayAlternateServer), "host");
}
