/*
 * Collects font files from the usual system folders and the user's own one, then sorts them by a
 * rank guessed from the file name.
 */
#include "native/DeviceFonts.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

/// Lower numbers are preferred: regular fonts before italic, serif and monospaced ones, bold before thin.
int fontPreferenceRank(const std::filesystem::path& file)
{
    const std::string name = file.filename().string();
    const auto has = [&](const char* part) { return name.find(part) != std::string::npos; };
    // Each weight exceeds the sum of the smaller ones, so a serif font (8) comes after an italic,
    // condensed, thin one (4 + 2 + 1 = 7). "Roboto-Bold.ttf" gets 0, "Roboto-Regular.ttf" 1.
    return has("Mono") * 16 + has("Serif") * 8 + (has("Italic") || has("Oblique")) * 4 + has("Condensed") * 2 +
           !has("Bold");
}

} // namespace

std::vector<std::filesystem::path> findDeviceFonts()
{
    std::vector<std::filesystem::path> folders{"/system/fonts", "/System/Library/Fonts", "/usr/share/fonts",
                                               "/usr/local/share/fonts"};
    if (const char* home = std::getenv("HOME"))
        folders.push_back(std::filesystem::path(home) / ".local/share/fonts");

    std::vector<std::filesystem::path> files;
    for (const auto& folder : folders) {
        std::error_code error;
        std::filesystem::recursive_directory_iterator at(
            folder, std::filesystem::directory_options::skip_permission_denied, error);
        // A missing folder sets `error` and is skipped; an error during the search ends only this
        // folder.
        for (; !error && at != std::filesystem::recursive_directory_iterator(); at.increment(error)) {
            const std::string kind = at->path().extension().string();
            if (kind == ".ttf" || kind == ".otf" || kind == ".ttc")
                files.push_back(at->path());
        }
    }
    std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) {
        // Equal ranks are ordered by path, so the result doesn't depend on the order in which
        // folders list their files.
        return std::pair(fontPreferenceRank(a), a) < std::pair(fontPreferenceRank(b), b);
    });
    return files;
}
