#pragma once

#include <string>

/// Runs other programs as black boxes: ffmpeg, ffprobe, mediainfo, xmllint and the project's examples.
namespace Quorvel::Tests {

struct Outcome {
    /// The exit status, or 128 plus the number of the signal that ended the program.
    int status = 0;
    std::string output;
    std::string errors;
    /// The processor time in the program and in the system.
    double cpuSeconds = 0;
};

/// Runs a shell command without any standard input.
Outcome run(std::string const& command);
/// Returns what a command prints. When the command fails or is missing, this throws and so fails the test.
std::string outputOf(std::string const& command);

/// Returns a path as one word of a shell command.
std::string shellWord(std::wstring const& path);
/// Returns the word that starts a program of `examples/`.
std::string example(std::wstring const& name);

/// Lets ffmpeg write a file, and returns the file's path: `ffmpeg("-f lavfi -i sine=d=1", folder / L"tone.wav")`.
std::wstring ffmpeg(std::string const& arguments, std::wstring const& output);
/// Returns what ffprobe prints about a file, as one line of comma-separated values for each section.
std::string ffprobe(std::string const& arguments, std::wstring const& file);

} // namespace Quorvel::Tests
