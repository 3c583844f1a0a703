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
    std::wstring const text = normalizePathSeparator(path);
    std::vector<std::wstring> components;
    auto const goUp = [&components] {
        while (components.size() > 1 && components.back().empty()) // a//.. is a/..
            components.pop_back();
        if (components.empty() || components.back() == L"..")
            components.push_back(L"..");
        else if (!components.back().empty()) // else it is the root, which has nothing above it
            components.pop_back();
    };
    for (std::size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find(L'/', start), text.size());
        std::wstring const component = text.substr(start, end - start);
        // In front of all others, an empty component is the root. Behind one that was dropped, as in .//x, it is
        // nothing.
        bool const isNothing = component == L"." || (component.empty() && components.empty() && start > 0);
        if (component == L"..")
            goUp();
        else if (!isNothing)
            components.push_back(component);
    }

    std::wstring normalized;
    for (std::wstring const& component : components)
        normalized += (&component == &components.front() ? L"" : L"/") + component;
    return normalized;
}

} // namespace Quorvel::Utils
