/*
 * Runs shell commands to their end and collects their status, output and processor time.
 * Everything goes through run, which sends both output streams to files in a temporary folder and
 * reads them afterwards. On top of it, outputOf turns a failed command into an exception, and
 * ffmpeg and ffprobe rely on that.
 */
#include <Support/Programs.h>

#include <Quorvel/Platform/Text.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

#include <stdexcept>

#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Quorvel::Tests {

namespace {

double secondsOf(timeval const& time)
{
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
}

} // namespace

Outcome run(std::string const& command)
{
    TemporaryFolder const folder;
    // The exec line redirects the shell itself, so all commands after it inherit the three
    // streams. Files also spare the parent from emptying two pipes while the child runs.
    std::string const script =
        "exec </dev/null >" + shellWord(folder / L"output") + " 2>" + shellWord(folder / L"errors") + "\n" + command;
    char const* const arguments[] = {"sh", "-c", script.c_str(), nullptr};

    pid_t child = 0;
    int status = 0;
    rusage usage{};
    // If the spawn fails, there is no child and wait4 is not called. The usage covers the shell
    // and the descendants that it has waited for.
    if (::posix_spawn(&child, "/bin/sh", nullptr, nullptr, const_cast<char* const*>(arguments), environ) != 0 ||
        ::wait4(child, &status, 0, &usage) != child)
        throw std::runtime_error("The shell could not be run for: " + command);

    // A shell killed by signal 9 gives 137. The files are read while the folder object still
    // exists.
    return {.status = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status),
        .output = readString(folder / L"output"),
        .errors = readString(folder / L"errors"),
        .cpuSeconds = secondsOf(usage.ru_utime) + secondsOf(usage.ru_stime)};
}

std::string outputOf(std::string const& command)
{
    Outcome const outcome = run(command);
    // A missing program ends here too, as the shell then returns 127.
    if (outcome.status != 0)
        throw std::runtime_error(
            command + "\nended with status " + std::to_string(outcome.status) + ":\n" + outcome.errors);
    return outcome.output;
}

std::string shellWord(std::wstring const& path)
{
    std::string word = "'";
    for (char const character : Platform::wstringToString(path.c_str())) {
        // Nothing can be escaped within single quotes, so the word is closed, an escaped quote
        // added and the word reopened: it's becomes 'it'\''s'.
        if (character == '\'')
            word += "'\\''";
        else
            word += character;
    }
    return word + "'";
}

std::string example(std::wstring const& name) { return shellWord(builtFile(L"examples/" + name)); }

std::wstring ffmpeg(std::string const& arguments, std::wstring const& output)
{
    // The arguments are shell text and are not quoted here, so callers must quote what needs it.
    // Only the path is made safe as one word.
    outputOf("ffmpeg -nostdin -v error -y " + arguments + " " + shellWord(output));
    return output;
}

std::string ffprobe(std::string const& arguments, std::wstring const& file)
{
    return outputOf("ffprobe -v error -of csv=p=0 " + arguments + " " + shellWord(file));
}

} // namespace Quorvel::Tests
