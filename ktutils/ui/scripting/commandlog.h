#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/text/ktstring.h"
#include "ui/scripting/logfile.h"

/// The log of all statements, which can be run as a macro: on the documents that it began with, it leads to the present
/// ones. A statement stands in it before it runs, and leaves it when it is refused or undone. But where something else
/// has happened between an edit and its undo, such as a copy of what the edit had made, the macro goes the same way:
/// there it keeps a state of the document, and returns to it.
class CommandLog {
public:
    /// The states of all documents are numbered together.
    struct Edit {
        KTString node{};  ///< the path of the document's node
        int from = 0;
        int to = 0;
    };

    /// The path may change at any time. While it is empty, nothing is logged.
    explicit CommandLog(const KTString& path) : path_(path) {}

    /// A number for what a document has become by an edit.
    int NewState() { return ++lastState_; }

    void Append(std::string_view text);
    /// The file stays open from one text to the next, until this.
    void Close() { file_.Close(); }

    /// The operations below concern what has been logged since.
    std::size_t GetPosition() const { return position_; }
    /// Takes out the first characters of it.
    void Remove(std::size_t since, std::size_t length);
    /// It has only looked at a document in that state.
    void MarkQuery(std::size_t since, int state);
    /// It is an edit. With `doesMore` it has also done what no undo takes back, such as a copy.
    void MarkEdit(std::size_t since, const Edit& edit, bool doesMore);
    /// Edits of that document were undone or redone.
    void MarkReturn(const Edit& change);

private:
    struct Entry {
        enum Kind { kText, kQuery, kEdit, kReturn };

        Kind kind = kText;
        std::string text{};
        Edit edit{};  ///< a query has only the state that it leads to
        bool doesMore = false;
    };
    using Entries = std::vector<Entry>;

    static Entries WithoutUndone(Entries entries);
    static std::string Compose(std::span<const Entry> entries);

    bool IsOn();
    std::size_t FindFirstConcerned(const Edit& change) const;
    std::string TakeSince(std::size_t position);
    void Put(Entry entry);
    void Forget();

    int lastState_ = 0;
    const KTString& path_;
    LogFile file_;
    std::string loggedPath_;
    Entries entries_;           ///< all that has happened, in that order
    std::size_t position_ = 0;  ///< counts the characters of the entries, and of forgotten ones
    std::size_t forgotten_ = 0;
};
