#include <Quorvel/Utils/Path.h>

#include <algorithm>
#include <vector>

namespace Quorvel::Utils {

std::wstring normalizePathSeparator(std::wstring const& path)
{
    std::wstring normalized = path;
    bool const isNetworkPath = path.size() >= 3 && path.starts_with(L"\\\\");
    std::replace(normalized.begin() + (isNetworkPath ? 2 : 0), normalized.end(), L'\\', L'/');
    return normalized;
}

std::wstring normalizePath(std::wstring const& path)
{
    std::wstring rest = normalizePathSeparator(path);
    std::vector<std::wstring> components;
    auto const goUp = [&components] {
        while (components.size() > 1 && components.back().empty()) // a//.. is a/..
            components.pop_back();
        if (components.empty() || components.back() == L"..")
            components.push_back(L"..");
        else if (!components.back().empty()) // else it is the root, which has nothing above it
            components.pop_back();
    };
    while (!rest.empty()) {
        std::wstring const component = rest.substr(0, rest.find(L'/'));
        rest.erase(0, component.size() + 1);
        if (component == L"..")
            goUp();
        else if (component != L".")
            components.push_back(component);
    }

    std::wstring normalized;
    for (std::wstring const& component : components)
        normalized += (&component == &components.front() ? L"" : L"/") + component;
    return normalized;
}

} // namespace Quorvel::Utils
