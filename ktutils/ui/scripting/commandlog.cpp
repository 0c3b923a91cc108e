#include "ui/scripting/commandlog.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "common/commands/statement.h"
#include "common/errors/kterror.h"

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
    if (!IsOn()) return;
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
    const std::string before = Compose(entries_);
    const bool isKnown = IsKnown(change.to);
    if (isKnown) {
        Put({.kind = Entry::kReturn, .edit = change});
        const bool replaced = file_.ReplaceEnd(path_, before, Compose(entries_));
        Close();
        if (replaced) return;
    }
    // Without a statement in it, the log begins with what the documents are now.
    if (!before.empty())
        wlprintf("***WARNING*** run as a macro, the command log \"%s\" does not repeat the last undo or redo\n", path_);
    Forget();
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

std::string CommandLog::Compose(const Entries& all) {
    Entries entries = all;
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
    if (loggedPath_ != path_) {
        Forget();
        loggedPath_ = path_;
    }
    return *path_ != 0;
}

bool CommandLog::IsKnown(int state) const {
    return std::ranges::any_of(entries_, [=](const Entry& entry) {
        return entry.kind == Entry::kEdit && (entry.edit.from == state || entry.edit.to == state);
    });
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
