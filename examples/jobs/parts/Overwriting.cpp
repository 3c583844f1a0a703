#include "Overwriting.h"

#include "Common.h"

#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
namespace fs = std::filesystem;

namespace {

/// Returns where the old bytes are until all new ones are written.
std::wstring undoFile(std::wstring const& path) { return pathOf(fileAt(path).string() + ".undo"); }

void save(std::vector<Replacement> const& replacements, std::wstring const& undo)
{
    OutputFile file(undo);
    for (auto const& [place, before, after] : replacements) {
        std::uint64_t const numbers[] = {place, before.size()};
        file.sink().write(reinterpret_cast<std::uint8_t const*>(numbers), sizeof numbers);
        file.sink().write(before.data(), before.size());
        file.sink().write(after.data(), after.size());
    }
    file.finish();
}

std::vector<Replacement> load(std::wstring const& undo)
{
    DataIO::File::FileDataSource file(undo.c_str(), -1);
    std::vector<Replacement> replacements;
    while (!file.endOfStream()) {
        std::uint64_t numbers[2]{};
        file.read(reinterpret_cast<std::uint8_t*>(numbers), sizeof numbers);
        auto const [place, size] = numbers;
        if (size > file.remaining() / 2)
            throw std::runtime_error(Utils::wstringToString(undo) + " is no file that an edit has left.");
        Replacement replacement{place, std::vector<std::uint8_t>(size), std::vector<std::uint8_t>(size)};
        file.read(replacement.before.data(), size);
        file.read(replacement.after.data(), size);
        replacements.push_back(std::move(replacement));
    }
    return replacements;
}

void write(std::wstring const& path, std::vector<Replacement> const& replacements,
    std::vector<std::uint8_t> Replacement::*bytes)
{
    DataIO::File::FileDataSink sink(path.c_str(), /*append*/ true, -1); // The file keeps its other bytes.
    for (Replacement const& replacement : replacements) {
        sink.seek(replacement.place);
        sink.write((replacement.*bytes).data(), (replacement.*bytes).size());
    }
    flush(sink);
}

/// Returns what must be written to have the old bytes again. That is nothing when the file is another one by now.
std::vector<Replacement> missingOldBytes(std::wstring const& path, std::vector<Replacement> const& replacements)
{
    DataIO::File::FileDataSource file(path.c_str(), -1);
    std::vector<Replacement> missing;
    for (auto const& [place, before, after] : replacements) {
        std::vector<std::uint8_t> bytes(after.size());
        file.seek(place);
        if (file.read(bytes.data(), bytes.size()) < bytes.size())
            return {};
        std::size_t first = bytes.size(), end = 0;
        for (std::size_t i = 0; i < bytes.size(); ++i) {
            if (bytes[i] == before[i])
                continue;
            if (bytes[i] != after[i])
                return {};
            first = std::min(first, i);
            end = i + 1;
        }
        if (first < end)
            missing.push_back({place + first, {&before[first], &before[0] + end}, {}});
    }
    return missing;
}

void undoInterrupted(std::wstring const& path)
{
    std::wstring const undo = undoFile(path);
    if (!fs::exists(Utils::wstringToString(undo)))
        return;
    if (auto const missing = missingOldBytes(path, load(undo)); !missing.empty())
        write(path, missing, &Replacement::before);
    fs::remove(Utils::wstringToString(undo));
}

} // namespace

DataIO::File::FileDataSource openWhole(std::wstring const& path)
{
    undoInterrupted(path);
    return {path.c_str(), -1};
}

void overwrite(std::wstring const& path, std::vector<Replacement> const& replacements)
{
    std::wstring const undo = undoFile(path);
    save(replacements, undo);
    try {
        write(path, replacements, &Replacement::after);
        fs::remove(Utils::wstringToString(undo));
    } catch (...) {
        try {
            undoInterrupted(path);
        } catch (...) {
            throw std::runtime_error("The disk has failed, and the file is half changed. The next edit puts the old "
                                     "bytes back, which are in " +
                                     Utils::wstringToString(undo) + ".");
        }
        throw;
    }
}

} // namespace Jobs
