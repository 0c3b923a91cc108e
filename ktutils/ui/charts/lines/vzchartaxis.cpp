/*
 * Keeps the style records of data sets and carries them between sessions. Initialise fills the
 * records with defaults and then overwrites them from a binary file; Register lends them to a
 * chart; the destructor writes them back. On the way each record passes through StoredAxis, whose
 * layout is fixed by the file, so vzChartAxis can change without altering the format.
 */
#include "ui/charts/lines/vzchartaxis.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "common/text/numbertext.h"
#include "common/text/utf8.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzsupport.h"
#include "ui/charts/lines/vzchartw.h"

namespace {

constexpr char kAxisFileSignature[] = "<chart32.pfg(1.02)>";

/// A record as it lies in the file.
struct StoredAxis {
    char name[vzChartAxis::kNameSize], label[vzChartAxis::kNameSize];
    char minText[vzChartAxis::kLimitSize], maxText[vzChartAxis::kLimitSize];
    // The texts take 35 + 35 + 18 + 18 = 106 bytes. These two bring the integers to offset 108, a
    // multiple of 4, so no hidden padding arises.
    char spare[2];
    std::int32_t style[vzChartAxis::kStyleFields.size()];
    std::uint32_t unusedDataAddresses[2];
    std::int32_t first, last, registered, state;
    std::uint32_t unusedNextAddress;
    float min, max;
};
static_assert(sizeof(StoredAxis) == 184);

template <std::size_t Size>
void Store(char (&field)[Size], std::string_view text) {
    CopyToBuffer(field, Size, text);
}

template <std::size_t Size>
std::string Load(const char (&field)[Size]) {
    // A field without a terminator is cut at its last byte, so a name yields at most 34 bytes.
    return ToUtf8(std::string(field, strnlen(field, Size - 1)));
}

StoredAxis ToStored(const vzChartAxis& axis) {
    // Zeroed first, so the spare and unused fields reach the file as zeros.
    StoredAxis stored{};
    Store(stored.name, axis.name);
    Store(stored.label, axis.label);
    Store(stored.minText, axis.minText);
    Store(stored.maxText, axis.maxText);
    std::ranges::transform(vzChartAxis::kStyleFields, stored.style, [&](auto field) { return axis.*field; });
    stored.first = axis.first;
    stored.last = axis.last;
    stored.registered = axis.registered;
    stored.state = axis.state;
    stored.min = static_cast<float>(axis.min);
    stored.max = static_cast<float>(axis.max);
    return stored;
}

vzChartAxis FromStored(const StoredAxis& stored) {
    vzChartAxis axis;
    axis.SetName(Load(stored.name));
    axis.SetLabel(Load(stored.label));
    axis.SetLimits(Load(stored.minText), Load(stored.maxText));
    // Numbers are taken over unchecked; code that uses them as an index or a style must limit them
    // itself.
    for (int i = 0; const auto field : vzChartAxis::kStyleFields) axis.*field = stored.style[i++];
    axis.first = stored.first;
    axis.last = stored.last;
    axis.registered = stored.registered;
    axis.state = vzChartAxis::kFromFile;
    axis.min = stored.min;
    axis.max = stored.max;
    return axis;
}

}  // namespace

void vzChartAxis::Init(int n) {
    constexpr std::array kColours{1, 2, 3, 4, 6, 5, 7, 8, 9, 1};
    *this = {};
    // The cast keeps the index valid for negative n too. Set 4 gets colour 6, and set 12 wraps to
    // index 2, colour 3.
    colour = kColours[static_cast<unsigned>(n) % kColours.size()];
    // Each set starts on its own scale. Only set 2 has its axis on the right, and from 3 on it is
    // not shown.
    matchScale = n;
    position = n < 2 ? kLeft : n == 2 ? kRight : kNowhere;
}

void vzChartAxis::SetName(std::string_view text) {
    Store(name, text);
}

void vzChartAxis::SetLabel(std::string_view text) {
    Store(label, text);
}

void vzChartAxis::SetLimits(std::string_view minimumText, std::string_view maximumText) {
    Store(minText, minimumText);
    Store(maxText, maximumText);
}

std::optional<double> vzLimitValue(std::string_view text) {
    const std::string_view entry = Trimmed(text);
    const auto number = ScanDecimal(entry);
    // The number must fill the whole entry: "12" counts, "12 km" leaves the limit automatic.
    return number && number->length == entry.size() ? std::optional(number->value) : std::nullopt;
}

const char* vzGetColourString(int i) {
    static constexpr std::array<const char*, kvzPaletteSize> kNames{
        "White",        "Black",         "Blue",         "Green",      "Red",         "Cyan",       "Magenta",
        "Yellow",       "Light Gray",    "Dark Gray",    "Brown",      "Dark Red",    "Dark Green", "Dark Blue",
        "Light Cyan",   "Light Magenta", "Light Yellow", "Light Red",  "Light Green", "Light Blue", "Pale Cyan",
        "Pale Magenta", "Pale Yellow",   "Pale Red",     "Pale Green", "Pale Blue"};
    return i >= 0 && i < kvzPaletteSize ? kNames[i] : "";
}

void vzChartApp::Initialise(const char* fileName, int count) {
    if (vzLibraryFolder().empty()) exitfn("Code error in vzChartApp::vzChartApp", 1);
    path_ = vzLibraryFolder() + '/' + fileName;
    // Defaults come first, so each early way out below leaves usable records.
    records_.assign(std::max(count, 0), vzChartAxis(0));

    const FilePtr file = ktOpenBinaryFile(path_.c_str());
    if (!file) return;
    // The records follow at once: a name that begins with a blank or a slash is no comment.
    std::array<char, 200> line{};
    const char* signature = std::fgets(line.data(), line.size(), file.get()) ? line.data() : "";
    if (vzCompareSignature(signature, kAxisFileSignature, path_.c_str()) != 0) return;
    for (vzChartAxis& record : records_) {
        StoredAxis stored;
        // A file with fewer records leaves the remaining ones at their defaults.
        if (std::fread(&stored, sizeof stored, 1, file.get()) != 1) break;
        record = FromStored(stored);
    }
}

vzChartApp::~vzChartApp() {
    // Empty if Initialise never ran; there is then nothing to write.
    if (path_.empty()) return;
    FileReplacement file(path_.c_str(), FileReplacement::Failures::silent);
    if (file) {
        std::fprintf(file.Stream(), "%s\n", kAxisFileSignature);
        for (const vzChartAxis& record : records_) {
            const StoredAxis stored = ToStored(record);
            file.Write({reinterpret_cast<const char*>(&stored), sizeof stored});
        }
    }
    if (!file || !file.Commit()) wlprintf("failed to open file %s\n", path_.c_str());
}

void vzChartApp::Register(vzChartW* chart) {
    // Call Initialise first, as records_ is empty until then.
    chart->SetRegisteredAxes(records_);
}
