#include "common/scripts/ScriptProcess.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/ToPointers.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

/// What the threads of all scripts share.
struct Scripts {
    std::mutex mutex;
    std::string output, errors; ///< unread
    std::set<int> pipes;        ///< the reading ends that are open
    Guarded<std::map<std::string, std::string>> variables;
};

Scripts& GetScripts()
{
    static auto* const scripts = new Scripts; // never destroyed: a script may outlast the program
    return *scripts;
}

bool IsInsideCharacter(char byte)
{
    return (byte & 0xc0) == 0x80;
}

/// The length of the text without a last character whose remaining bytes are still to come.
size_t GetCompleteLength(const std::string& text)
{
    for (size_t back = 1; back <= std::min<size_t>(3, text.size()); ++back) {
        const auto byte = static_cast<unsigned char>(text[text.size() - back]);
        if (IsInsideCharacter(static_cast<char>(byte)))
            continue;
        const size_t length = byte >= 0xf0 ? 4 : byte >= 0xe0 ? 3 : byte >= 0xc0 ? 2 : 1;
        return length > back ? text.size() - back : text.size();
    }
    return text.size();
}

/// One of the two outputs of a script, on its way into the unread text.
class OutputPipe
{
public:
    explicit OutputPipe(std::string& unread) : unread(unread)
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return;
        reading = ends[0];
        writing = ends[1];
        const std::lock_guard lock(GetScripts().mutex);
        GetScripts().pipes.insert(reading);
    }
    ~OutputPipe()
    {
        CloseWriting();
        CloseReading();
    }
    OutputPipe(const OutputPipe&) = delete;
    OutputPipe& operator=(const OutputPipe&) = delete;

    void CloseWriting()
    {
        if (writing != -1)
            close(std::exchange(writing, -1));
    }

    /// Call it when there is something to read. One call empties a full pipe.
    void Read()
    {
        std::array<char, 64 * 1024> buffer;
        const ssize_t count = read(reading, buffer.data(), buffer.size());
        if (count < 0 && errno == EINTR)
            return;
        if (count > 0)
            taken.append(buffer.data(), count);
        else
            CloseReading();
        const size_t length = count > 0 ? GetCompleteLength(taken) : taken.size();
        const std::lock_guard lock(GetScripts().mutex);
        unread.append(taken, 0, length);
        taken.erase(0, length);
        if (unread.size() > ScriptOutputLimit)
            unread.erase(unread.begin(),
                         std::find_if_not(unread.end() - ScriptOutputLimit, unread.end(), IsInsideCharacter));
    }

    int reading = -1, writing = -1; ///< -1: closed

private:
    void CloseReading()
    {
        const std::lock_guard lock(GetScripts().mutex);
        if (GetScripts().pipes.erase(reading))
            close(std::exchange(reading, -1));
    }

    std::string& unread;
    std::string taken; ///< the first bytes of a character
};

std::vector<std::string> GetScriptEnvironment()
{
    const std::map<std::string, std::string> own = GetScripts().variables.Copy();
    std::vector<std::string> environment;
    for (const auto& [name, value] : own)
        environment.push_back(name + '=' + value);
    for (char** each = environ; *each; ++each) {
        const std::string_view variable = *each;
        if (!own.contains(std::string(variable.substr(0, variable.find('=')))))
            environment.emplace_back(variable);
    }
    return environment;
}

/// Starts a program in the home folder. It gets the three files as its standard streams, and neither our
/// other files nor our handling of signals. An error number, or 0.
int Spawn(pid_t& id, std::vector<std::string> arguments, const std::array<int, 3>& streams)
{
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (int stream = 0; stream < 3; ++stream)
        posix_spawn_file_actions_adddup2(&actions, streams[stream], stream);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);
    if (const std::string home = GetHomeDirectory(); access(home.c_str(), X_OK) == 0)
        posix_spawn_file_actions_addchdir_np(&actions, home.c_str());

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    std::vector<std::string> environment = GetScriptEnvironment();
    const int error = posix_spawnp(&id, arguments[0].c_str(), &actions, &attributes,
                                   ToPointers(arguments).data(), ToPointers(environment).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0)
        LogLine("Cannot start " + arguments[0] + ": " + std::strerror(error));
    return error;
}

/// One script, from its start until nobody writes to its outputs any more.
class ScriptProcess
{
public:
    ~ScriptProcess()
    {
        if (input != -1)
            close(input);
    }

    /// An error number, or 0.
    int Start(const std::vector<std::string>& arguments, std::string_view text)
    {
        if (output.reading == -1 || errors.reading == -1 || !WriteInput(text))
            return ENOMEM;
        const int error = Spawn(id, arguments, {input, output.writing, errors.writing});
        output.CloseWriting();
        errors.CloseWriting();
        return error;
    }

    /// The end of a script is that of its process. A program that it has left running may keep the outputs
    /// open for much longer, and is read for as long.
    void Watch(const std::function<void(ScriptInput)>& ended)
    {
        while (!HasEnded())
            ReadOutputs(HasOutputs() ? 50 : 0);
        ReadOutputs(0);
        const bool isConsumed = lseek(input, 0, SEEK_CUR) >= inputSize;
        RunLater([=] { ended(isConsumed ? ScriptInput::Consumed : ScriptInput::LeftUnread); });
        while (HasOutputs())
            ReadOutputs(-1);
    }

private:
    bool WriteInput(std::string_view text)
    {
        input = memfd_create("session", MFD_CLOEXEC);
        while (!text.empty()) {
            const ssize_t count = pwrite(input, text.data(), text.size(), inputSize);
            if (count <= 0)
                return false;
            inputSize += count;
            text.remove_prefix(count);
        }
        return input != -1;
    }

    /// Waits for the end when there is nothing left to read.
    bool HasEnded() const
    {
        const pid_t result = waitpid(id, nullptr, HasOutputs() ? WNOHANG : 0);
        return result == id || (result == -1 && errno != EINTR);
    }

    bool HasOutputs() const { return output.reading != -1 || errors.reading != -1; }

    void ReadOutputs(int waitMilliseconds)
    {
        pollfd pipes[] = {{output.reading, POLLIN, 0}, {errors.reading, POLLIN, 0}};
        poll(pipes, 2, waitMilliseconds);
        if (pipes[0].revents)
            output.Read();
        if (pipes[1].revents)
            errors.Read();
    }

    pid_t id = 0;
    int input = -1; ///< shares its position with the script's standard input
    off_t inputSize = 0;
    OutputPipe output{GetScripts().output}, errors{GetScripts().errors};
};

} // namespace

std::string StartScriptProcess(const std::vector<std::string>& arguments, std::string_view input,
                               std::function<void(ScriptInput)> ended)
{
    auto process = std::make_unique<ScriptProcess>();
    if (const int error = process->Start(arguments, input))
        return std::strerror(error);
    std::thread([process = std::move(process), ended = std::move(ended)] { process->Watch(ended); }).detach();
    return "";
}

void SetScriptVariable(const std::string& name, const std::string& value)
{
    auto variables = GetScripts().variables.Lock();
    if (value.empty())
        variables->erase(name);
    else
        (*variables)[name] = value;
}

std::string GetScriptOutput()
{
    Scripts& scripts = GetScripts();
    std::unique_lock lock(scripts.mutex);
    std::string text = std::exchange(scripts.output, {}) + std::exchange(scripts.errors, {});
    lock.unlock();
    std::erase(text, '\0');
    return FromCharacters(ToCharacters(text));
}

void ReleaseRunningScripts()
{
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    const std::lock_guard lock(GetScripts().mutex);
    pid_t id = 0;
    for (const int pipe : GetScripts().pipes)
        Spawn(id, {"cat"}, {pipe, nowhere, nowhere});
    close(nowhere);
}
