/*
 * Takes file names apart and puts them together as text, with both separators and drive letters
 * understood. The system is asked only for the working folder and, in sNativePath, whether a name
 * exists. The suffix functions rest on two searches for a dot that differ for names beginning with
 * one. sRelPath compares the components of both paths after taking off their volumes.
 */
#include "common/files/ktpaths.h"

#include "common/text/ascii.h"
#include "common/text/utf8.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <vector>

namespace {

constexpr std::size_t npos = std::string_view::npos;
constexpr std::string_view kSeparators = "/\\";
constexpr std::size_t kDriveLength = 2;

bool IsSeparator(char c) {
    return c == '/' || c == '\\';
}

bool HasDrive(std::string_view path) {
    return path.size() >= kDriveLength && IsAsciiLetter(path[0]) && path[1] == ':';
}

/// The position of the file name's last dot.
std::size_t FindLastDot(std::string_view path) {
    const std::size_t found = path.find_last_of("./\\");
    // Meeting a separator first means that the dot belongs to a folder, as in "a.b/c".
    return found != npos && path[found] == '.' ? found : npos;
}

/// Like FindLastDot, but the dot that a name begins with starts no suffix.
std::size_t FindSuffixDot(std::string_view path) {
    const std::size_t dot = FindLastDot(path);
    // So ".profile" and "home/.profile" have no suffix, while "a.txt" has its dot at 1.
    return dot == npos || dot == 0 || IsSeparator(path[dot - 1]) ? npos : dot;
}

/// Takes "C:" or "\\server" off the front of the path; empty when it has neither.
std::string_view TakeVolume(std::string_view& path) {
    // "\\srv\share" yields "\\srv" and leaves "\share"; the search starts at 2 to get past the
    // leading pair. A server needs backslashes: "//srv" has no volume.
    std::string_view volume;
    if (HasDrive(path))
        volume = path.substr(0, kDriveLength);
    else if (path.starts_with("\\\\"))
        volume = path.substr(0, path.find_first_of(kSeparators, 2));
    path.remove_prefix(volume.size());
    return volume;
}

std::vector<std::string_view> Components(std::string_view path) {
    std::vector<std::string_view> components;
    while (!path.empty()) {
        const std::string_view component = path.substr(0, path.find_first_of(kSeparators));
        // The last component has no separator behind it, so one more than its size would overrun
        // the path.
        path.remove_prefix(std::min(component.size() + 1, path.size()));
        // A ".." cancels the component before it, unless there is none or that is ".." too:
        // "a/../../b" becomes "..", "b". This goes by the text alone and follows no links.
        if (component == ".." && !components.empty() && components.back() != "..")
            components.pop_back();
        else if (!component.empty() && component != ".")
            components.push_back(component);
    }
    return components;
}

}  // namespace

KTString sGetCWD() {
    // On failure the path comes back empty instead of an exception being thrown.
    std::error_code ignored;
    return std::filesystem::current_path(ignored).string();
}

bool sSetCWD(TextView path) {
    return chdir(sNativePath(path)) == 0;
}

bool sIsAbsolutePath(TextView path) {
    // "C:/x" is absolute, but "C:x" is not, as no separator follows the drive.
    if (HasDrive(path)) path.remove_prefix(kDriveLength);
    return !path.empty() && IsSeparator(path[0]);
}

KTString sFullPath(TextView path) {
    path = Trimmed(path);
    return sIsAbsolutePath(path) ? KTString(path) : sJoinPath(sGetCWD(), path);
}

KTString sJoinPath(TextView folder, TextView name) {
    if (folder.empty()) return name;
    // Leading separators of the name go, so "a/" and "/b" give "a/b". A name of nothing but
    // separators becomes empty.
    name.remove_prefix(std::min(name.find_first_not_of(kSeparators), name.size()));
    return KTString(folder) + (IsSeparator(folder.back()) ? "" : "/") + name;
}

KTString sNativePath(TextView path) {
    std::string native(path);
    const std::size_t lastBackslash = native.rfind('\\');
    if (lastBackslash == npos) return native;

    struct stat status;
    // The test covers the path up to the end of the component with the last backslash: for
    // "a\b/new.txt" it is "a\b". A file still to be created in such a folder thus keeps its name.
    // lstat also accepts a link whose target is gone.
    const std::string throughLastBackslash = native.substr(0, native.find('/', lastBackslash));
    if (lstat(throughLastBackslash.c_str(), &status) != 0) std::ranges::replace(native, '\\', '/');
    return native;
}

KTString sRelPath(TextView path, TextView base) {
    std::string_view to = Trimmed(path);
    std::string_view from = Trimmed(base);
    const std::string_view volume = TakeVolume(to);
    // When only the base has a volume, the result is empty.
    if (volume != TakeVolume(from)) return volume.empty() ? KTString("") : KTString(path);

    const std::vector<std::string_view> down = Components(to);
    const std::vector<std::string_view> up = Components(from);
    // Skips the common front, then climbs once for each component left in the base. From "/a/d/e"
    // to "/a/b/c" that gives "../../b/c"; equal paths give ".".
    const auto [firstDown, firstUp] = std::ranges::mismatch(down, up);
    KTString way;
    for (auto step = firstUp; step != up.end(); ++step) way = sJoinPath(way, "..");
    for (auto step = firstDown; step != down.end(); ++step) way = sJoinPath(way, *step);
    return way.Empty() ? KTString(".") : way;
}

KTString sFileNameOnly(TextView path) {
    const std::size_t separator = path.find_last_of(kSeparators);
    if (separator != npos) return path.substr(separator + 1);
    return path.substr(HasDrive(path) ? kDriveLength : 0);
}

KTString sPathOnly(TextView path) {
    const std::size_t separator = path.find_last_of(kSeparators);
    if (separator == 0) return "/";
    if (separator != npos) return path.substr(0, separator);
    // "C:x.txt" lies in the drive's current folder, written "C:.".
    return HasDrive(path) ? KTString(path.substr(0, kDriveLength)) + "." : KTString("");
}

KTString sNoSuffix(TextView path) {
    // Without a suffix the length is npos, which keeps the whole path.
    return path.substr(0, FindSuffixDot(path));
}

KTString sSuffix(TextView path) {
    return getsuffix(KTString(path.substr(0, path.find_last_not_of(" \t") + 1)));
}

KTString sAddSuffix(TextView path, TextView suffix) {
    // Unlike sNoSuffix, this also cuts at a dot that begins the name: ".cfg" with ".bak" gives
    // ".bak".
    return KTString(path.substr(0, FindLastDot(path))) + suffix;
}

const char* getsuffix(const char* name) {
    const TextView path = name;
    const std::size_t dot = FindSuffixDot(path);
    // A dot right behind another, as in "..", starts no suffix, nor does one with a colon after
    // it. FindSuffixDot never returns 0, so dot - 1 is valid.
    if (dot == npos || path[dot - 1] == '.' || path.find(':', dot) != npos) return "";
    return name + dot + 1;
}

char* addsuffix(char* name, const char* suffix, int size) {
    // The new name is built in full before the buffer it came from is overwritten.
    CopyToBuffer(name, size, sAddSuffix(name, suffix));
    return name;
}
