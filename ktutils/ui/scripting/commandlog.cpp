#include "ui/scripting/commandlog.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <utility>

#include "common/commands/statement.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"

namespace {

/// What was logged before may no longer be undone in the log.
constexpr std::size_t kMostRemembered = 32 << 20;

}  // namespace

void CommandLog::Append(std::string_view text) {
    if (!IsOn()) return;
    file_.Append(path_, text);
    if (position_ - forgotten_ > kMostRemembered) Forget();
    position_ += text.size();
    if (!entries_.empty() && entries_.back().kind == Entry::kText)
        entries_.back().text += text;
    else
        entries_.push_back({.text = std::string(text)});
}

void CommandLog::Remove(std::size_t since, std::size_t length) {
    if (!IsOn() || since < forgotten_) return;
    const std::string before = TakeSince(since);
    std::string after = before.substr(std::min(length, before.size()));
    const bool replaced = file_.ReplaceEnd(path_, before, after);
    Close();
    if (!replaced) return Forget();
    if (!after.empty()) Put({.text = std::move(after)});
}

void CommandLog::MarkQuery(std::size_t since, int state) {
    if (IsOn() && position_ > since) Put({.kind = Entry::kQuery, .text = TakeSince(since), .edit = {.to = state}});
}

void CommandLog::MarkEdit(std::size_t since, const Edit& edit, bool doesMore) {
    if (IsOn()) Put({.kind = Entry::kEdit, .text = TakeSince(since), .edit = edit, .doesMore = doesMore});
}

void CommandLog::MarkReturn(const Edit& change) {
    if (!IsOn()) return;
    const std::size_t first = FindFirstConcerned(change);
    const auto compose = [&] { return Compose(std::span(entries_).subspan(first)); };
    const std::string before = compose();
    const bool isKnown = first < entries_.size();
    if (isKnown) Put({.kind = Entry::kReturn, .edit = change});
    const bool replaced = isKnown && file_.ReplaceEnd(path_, before, compose());
    Close();
    if (replaced) return;

    // An empty log begins with what the documents are now.
    std::error_code hasNone;
    if (std::filesystem::file_size(sNativePath(path_).Str(), hasNone) > 0 && !hasNone)
        wlprintf("***WARNING*** run as a macro, the command log \"%s\" does not repeat the last undo or redo\n",
                 path_.Chars());
    Forget();
}

/// The first edit that this return may take out of the log or bring back, itself or through the returns in between.
/// States are numbered in the order in which they arose, so older edits are not concerned. The number of entries when
/// the log does not know where to return to.
std::size_t CommandLog::FindFirstConcerned(const Edit& change) const {
    int oldest = std::min(change.from, change.to);
    int oldestOfReturns = oldest;
    bool isKnown = false;
    std::size_t first = entries_.size();
    for (std::size_t i = entries_.size(); i-- > 0;) {
        const auto& [kind, text, edit, doesMore] = entries_[i];
        if (kind == Entry::kReturn) oldestOfReturns = std::min({oldestOfReturns, edit.from, edit.to});
        if (kind != Entry::kEdit) continue;
        if (edit.to < oldest) break;
        isKnown |= edit.from == change.to || edit.to == change.to;
        oldest = oldestOfReturns;
        first = i;
    }
    return isKnown ? first : entries_.size();
}

/// An undo that follows its edit cancels it, unless a redo leads there again from elsewhere.
CommandLog::Entries CommandLog::WithoutUndone(Entries entries) {
    std::map<int, int> returnsAhead;
    for (const Entry& entry : entries)
        if (entry.kind == Entry::kReturn) ++returnsAhead[entry.edit.to];

    Entries kept;
    for (Entry& entry : entries) {
        if (entry.kind == Entry::kReturn) {
            Edit& change = entry.edit;
            --returnsAhead[change.to];
            while (change.from != change.to) {
                const auto isAbout = [&](const Entry& e) {
                    return e.kind == Entry::kQuery && e.edit.to == change.from;
                };
                const auto last = std::find_if_not(kept.rbegin(), kept.rend(), isAbout);
                if (last == kept.rend() || last->edit.to != change.from) break;
                const bool isNeeded = last->doesMore || returnsAhead[change.from] > 0;
                if (last->kind == Entry::kEdit && isNeeded) break;
                change.from = last->edit.from;
                kept.erase(std::prev(last.base()), kept.end());
            }
            if (change.from == change.to) continue;
        }
        kept.push_back(std::move(entry));
    }
    return kept;
}

std::string CommandLog::Compose(std::span<const Entry> all) {
    Entries entries(all.begin(), all.end());
    for (std::size_t before = entries.size() + 1; entries.size() < before;) {
        before = entries.size();
        entries = WithoutUndone(std::move(entries));
    }

    std::set<int> wanted;
    for (const Entry& entry : entries)
        if (entry.kind == Entry::kReturn) wanted.insert(entry.edit.to);

    std::string text;
    const auto addCall = [&](const KTString& node, const char* command, int state) {
        text += Call(node, command, state) + "\n";
    };
    for (const Entry& entry : entries) {
        const auto& [node, from, to] = entry.edit;
        const bool isEdit = entry.kind == Entry::kEdit;
        if (isEdit && wanted.erase(from) > 0) addCall(node, "keepstate", from);
        text += entry.text;
        if (isEdit && wanted.erase(to) > 0) addCall(node, "keepstate", to);
        if (entry.kind == Entry::kReturn) addCall(node, "returntostate", to);
    }
    return text;
}

bool CommandLog::IsOn() {
    if (path_ != loggedPath_) {
        Forget();
        loggedPath_ = path_.Str();
    }
    return !path_.Empty();
}

std::string CommandLog::TakeSince(std::size_t position) {
    std::string taken;
    position = std::max(position, forgotten_);
    while (position_ > position && !entries_.empty()) {
        std::string& last = entries_.back().text;
        const std::size_t kept = last.size() - std::min(last.size(), position_ - position);
        taken.insert(0, last, kept);
        position_ -= last.size() - kept;
        last.resize(kept);
        if (kept == 0) entries_.pop_back();
    }
    return taken;
}

void CommandLog::Put(Entry entry) {
    position_ += entry.text.size();
    entries_.push_back(std::move(entry));
}

void CommandLog::Forget() {
    entries_.clear();
    forgotten_ = position_;
}
