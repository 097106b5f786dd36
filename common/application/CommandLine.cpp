#include "common/application/CommandLine.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <getopt.h>

namespace
{

constexpr int wrongCommandLine = 2;

constexpr char usage[] = R"(Usage: quorvane [options] [MEDIA...]
  or:  quorvane ADDRESS
  or:  quorvane SESSION.qvj

Reviews films together with people in other places.

  -u, --username=NAME          the account to log in with
  -p, --password=PASSWORD      its password
  -j, --join=KEY               join the session with this key as a guest
  -s, --server=HOST            use this session server, now and later
  -a, --add=PATH               add a media file or a folder; may be repeated
  -o, --open=FILE              open a session file
      --add-script=NAME=COMMAND  add a user script; may be repeated
      --script-event=NUMBER    what starts the added scripts: 0 their menu entry,
                               1 going online, 2 another media file, 3 saving the
                               session, 4 an address that names them, 5 periodically
      --remove-script=NAME     remove the scripts of this name; may be repeated
  -h, --help                   show this text
      --nohelp                 show no more than the error for a wrong command line

An ADDRESS begins "quorvane://". A running Quorvane takes it over.
)";

enum Option {
    Username = 'u',
    Password = 'p',
    Join = 'j',
    Server = 's',
    Add = 'a',
    Open = 'o',
    Help = 'h',
    AddScript = 256,
    ScriptEvent,
    RemoveScript,
    NoHelp
};

constexpr option options[] = {{"username", required_argument, nullptr, Username},
                              {"password", required_argument, nullptr, Password},
                              {"join", required_argument, nullptr, Join},
                              {"server", required_argument, nullptr, Server},
                              {"add", required_argument, nullptr, Add},
                              {"open", required_argument, nullptr, Open},
                              {"add-script", required_argument, nullptr, AddScript},
                              {"script-event", required_argument, nullptr, ScriptEvent},
                              {"remove-script", required_argument, nullptr, RemoveScript},
                              {"help", no_argument, nullptr, Help},
                              {"nohelp", no_argument, nullptr, NoHelp},
                              {}};

std::string GetAbsolutePath(const std::string& path)
{
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(path, error);
    return error ? path : absolute.lexically_normal().string();
}

/// File managers name a file by its address.
std::string GetNamedFile(std::string_view argument)
{
    constexpr std::string_view mark = "file://";
    return argument.starts_with(mark) ? DecodePercent(argument.substr(mark.size())) : std::string(argument);
}

/// Takes one option's value; what is wrong with it, or the empty text.
std::string Take(CommandLine& line, int option, char* value)
{
    if (value && *value == '\0')
        return "an option needs a value that is not empty";
    switch (option) {
    case Username:
        line.username = value;
        break;
    case Password:
        line.password = value;
        std::memset(value, '*', std::strlen(value));
        break;
    case Join:
        line.join = value;
        break;
    case Server:
        line.server = value;
        break;
    case Add:
        line.add.push_back(GetAbsolutePath(value));
        break;
    case Open:
        line.open = GetAbsolutePath(value);
        break;
    case AddScript: {
        const std::string text = value;
        const size_t equals = text.find('=');
        if (equals == 0 || equals >= text.size() - 1)
            return "--add-script needs NAME=COMMAND";
        line.addScripts.emplace_back(text.substr(0, equals), text.substr(equals + 1));
        break;
    }
    case ScriptEvent:
        if (std::strlen(value) != 1 || *value < '0' || *value > '5')
            return "--script-event needs a number from 0 to 5";
        line.scriptEvent = *value - '0';
        break;
    case RemoveScript:
        line.removeScripts.push_back(value);
        break;
    }
    return "";
}

/// The arguments as getopt_long understands them; what is wrong, or the empty text.
std::string TakeAll(CommandLine& line, int argc, char** argv, bool& help)
{
    optind = 0; // start anew
    opterr = 0;
    std::string error;
    int option;
    while ((option = getopt_long(argc, argv, ":u:p:j:s:a:o:h", options, nullptr)) != -1) {
        const char* last = argv[optind - 1];
        if (option == Help)
            help = true;
        else if (option == ':')
            error = std::string("a value is missing after ") + last;
        else if (option == '?')
            error = optopt > 0 && optopt < 256 ? std::string("unknown option -") + static_cast<char>(optopt)
                                               : std::string("unknown option ") + last;
        else if (const std::string wrong = Take(line, option, optarg); !wrong.empty())
            error = wrong;
    }
    if (!error.empty())
        return error;
    line.isFileAlone = argc > 1 && optind == 1; // media, and nothing else
    for (; optind < argc; ++optind) {
        const std::string path = GetAbsolutePath(GetNamedFile(argv[optind]));
        if (!FileExists(path) || StringToLower(path).ends_with(".qvj"))
            return std::string("what is \"") + argv[optind] + "\"?";
        line.add.push_back(path);
    }
    if (!line.password.empty() && line.username.empty())
        return "--password needs --username";
    return "";
}

/// The desktop starts the program with a link or a session file alone. False when the argument is neither.
bool TakeLinkOrFile(CommandLine& line, char* argument)
{
    const std::string_view text = argument;
    constexpr std::string_view uriMark = "uri:";
    if (text.starts_with(uriMark) || text.starts_with("quorvane:")) {
        line.uri = text.substr(text.starts_with(uriMark) ? uriMark.size() : 0);
        if (char* const query = std::strchr(argument, '?');
            query && line.uri.starts_with("quorvane://session/"))
            std::memset(query + 1, '*', std::strlen(query + 1)); // it may hold a password
        return true;
    }
    const std::string path = GetNamedFile(text);
    if (path.starts_with('-') || !StringToLower(path).ends_with(".qvj"))
        return false;
    line.open = GetAbsolutePath(path);
    line.isFileAlone = true;
    return true;
}

} // namespace

int CommandLine::Parse(int argc, char** argv, std::ostream& output, std::ostream& errors)
{
    if (argc == 2 && TakeLinkOrFile(*this, argv[1]))
        return GoOn;
    const bool quiet = std::any_of(
        argv, argv + argc, [](const char* argument) { return std::strcmp(argument, "--nohelp") == 0; });
    bool help = false;
    const std::string error = TakeAll(*this, argc, argv, help);
    if (help) {
        output << usage;
        return 0;
    }
    if (error.empty())
        return GoOn;
    errors << "quorvane: " << error << "\n" << (quiet ? "" : usage);
    return wrongCommandLine;
}

void CommandLine::ApplyTo(Preferences& preferences) const
{
    std::vector<UserScript>& scripts = preferences.userScripts;
    std::erase_if(scripts, [&](const UserScript& script) {
        return std::ranges::count(removeScripts, script.GetName()) > 0;
    });
    for (const auto& [name, command] : addScripts) {
        UserScript script;
        script.SetName(ToValidUtf8(name));
        script.SetCommand(ToValidUtf8(command));
        if (scriptEvent > 0) {
            script.SetTriggerEventEnabled(true);
            script.SetTriggerEvent(static_cast<TriggerEvent>(scriptEvent));
        }
        const auto former = std::ranges::find(scripts, script.GetName(), &UserScript::GetName);
        if (former == scripts.end())
            scripts.push_back(std::move(script));
        else
            *former = std::move(script);
    }
    if (server.empty())
        return;
    preferences->UsingDefaultServers = false;
    preferences->PrimaryAlternateServer = server;
    preferences->SecondayAlternateServer = server;
}
