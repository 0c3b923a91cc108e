/*
 * Decides whether two walks are the same and which objects a walk addresses. ReceiversIn and
 * SearchModeIn cut their settings out of a text such as "RECEIVERS:A,-B;SEARCHMODE:2", and
 * IsReceiver tests an object against the receiver list. FindSetting returns a view into the text
 * it is given, so that text must outlive the view.
 */
#include "common/objects/treewalk.h"

#include <cstring>
#include <optional>

#include "common/errors/kterror.h"
#include "common/text/ascii.h"
#include "common/text/numbertext.h"

namespace {

std::string_view UpTo(char end, std::string_view text) {
    return text.substr(0, text.find(end));
}

std::optional<std::string_view> FindSetting(std::string_view text, std::string_view key) {
    const std::size_t position = text.find(key);
    if (position == std::string_view::npos) return std::nullopt;
    return UpTo(';', text.substr(position + key.size()));
}

bool Fits(const KTObject& object, std::string_view item) {
    constexpr std::string_view kMainType = "MAINTYPE(";
    // "MAINTYPE(A)" demands exactly the class name A, whereas a plain "A" is left to IsKindOf.
    if (item.starts_with(kMainType)) return UpTo(')', item.substr(kMainType.size())) == object.getClassName();
    return object.IsKindOf(std::string(item).c_str());
}

}  // namespace

bool sendMessageEvent::IsSameEvent(const KTObjectEvent& other) const {
    if (other.kind != kind) return false;
    const KTMessage& that = static_cast<const sendMessageEvent&>(other).message;
    return that.code == message.code && that.data1 == message.data1 && that.data2 == message.data2 &&
           that.sender == message.sender;
}

bool getCheckSumEvent::IsSameEvent(const KTObjectEvent& other) const {
    if (other.kind != kind) return false;
    const auto& that = static_cast<const getCheckSumEvent&>(other);
    if (that.root != root) return false;
    // Lists are compared by content, and a null list equals only another null one.
    return receivers && that.receivers ? std::strcmp(receivers, that.receivers) == 0 : receivers == that.receivers;
}

std::string ReceiversIn(const char* text) {
    return std::string(FindSetting(TextView(text), "RECEIVERS:").value_or("*"));
}

int SearchModeIn(std::string_view text, int defaultMode) {
    const auto setting = FindSetting(text, "SEARCHMODE:");
    if (!setting) return defaultMode;
    // The setting must begin with a digit, so "-1" counts as a parse error and yields the default.
    if (!setting->empty() && IsAsciiDigit(setting->front())) return atoI(*setting);
    CodeError("parse error in getParameters", __FILE__, __LINE__);
    return defaultMode;
}

bool IsReceiver(const KTObject& object, const char* receivers) {
    const std::string_view list = TextView(receivers);
    bool takesTheRest = list.empty();
    for (std::size_t start = 0; start < list.size();) {
        const std::string_view entry = UpTo(',', list.substr(start));
        start += entry.size() + 1;

        const std::string_view item = Trimmed(entry);
        const bool excludes = item.starts_with('-');
        // A star is only remembered while the scan goes on, and the first other entry that fits
        // decides: "*,-A" refuses an A and takes the rest, while "A,-A" takes an A.
        if (item.starts_with('*'))
            takesTheRest = true;
        else if (Fits(object, item.substr(excludes ? 1 : 0)))
            return !excludes;
    }
    return takesTheRest;
}
