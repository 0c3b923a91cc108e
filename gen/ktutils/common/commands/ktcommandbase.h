#pragma once

#include <list>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "common/commands/ktcommandelt.h"
#include "common/text/ktstring.h"

/// The command interpreter. It knows nothing of windows or sockets: a derived class names the top-level objects and
/// receives each statement and its output.
///
///     path                   prints a value             Ref& name = path        names an object
///     path(arguments)        calls a function           Set name = path(...)    keeps a function's result
///     path = value           assigns                    Del name                forgets a name
///     help path              describes                  // comment
class KTCommandBase {
public:
    enum Phase : int { kBeforeStatement = 1, kAfterStatement = 2, kAfterText = 3 };

    KTCommandBase() = default;
    KTCommandBase(const KTCommandBase&) = delete;
    KTCommandBase& operator=(const KTCommandBase&) = delete;
    virtual ~KTCommandBase();

    /// The top-level object of that name, or null.
    virtual KTObject* FindInApp(const char* name) = 0;
    /// True for the names that a global variable may not have.
    virtual bool IsKeyword(const char* name) = 0;
    /// Told of each Phase; false drops the rest of the text. After a statement, a pending `error` means that it
    /// failed; unless the error is cleared here, the following statements fail too.
    virtual bool OnParseCommand(const char* statement, const char* output, int phase) = 0;

    /// Runs statements, separated by ";" or line ends. A statement may call Execute again.
    void Execute(const char* text);
    /// How many calls of Execute are in progress.
    int getExecuteDepth() const { return executeDepth_; }
    /// The line of its text, from 1, in which the running statement stands.
    int getLineNumber() const { return lineNumber_; }

    /// The element at a path that starts with a global variable or a top-level object.
    /// When there is none, the result is empty and `error` says why.
    KTCommandElt getPublishedElt(const char* path, bool withDescription = false);

    /// Empty when there is no such global variable.
    KTCommandElt getGvar(const KTString& name) const;
    /// The oldest global variable that names the object, or an empty text.
    KTString getGVARCommandName(const KTObject* object) const;
    /// "var1", "var2" and so on: a name not in use and never handed out before.
    KTString getNewGVARName();

private:
    friend class KTObject;

    bool ExecuteLines(std::string_view lines);
    bool ExecuteLine(std::string_view line);
    bool AnnounceAndRun(const KTString& statement, const KTString& comment);
    KTString ParseCommand(const KTString& statement, const KTString& comment);

    void Define(std::string_view keyword, std::string_view definition);
    void DefineReference(const KTString& name, const KTString& source);
    void DefineResult(const KTString& name, const KTString& source);
    void SetParam(const KTString& path, const KTString& value);
    KTString Query(const KTString& statement, const KTString& comment);
    KTCommandElt FindRoot(const KTString& name);

    bool IsVarNameAllowed(const KTString& name);
    void SetGvar(const KTString& name, KTCommandElt element);
    bool RemoveGvar(const KTString& name);
    void RemoveFromRefList(KTObject* object);

    using Names = std::list<KTString>;  // oldest first
    struct GvarElt {
        KTCommandElt element;
        KTObject* object = nullptr;  // null unless the element is a single object
        Names::iterator amongNamesOfObject;
    };

    /// The element is handed out so that what it owns dies only when the tables are in order.
    std::optional<KTCommandElt> TakeGvar(const KTString& name);

    std::unordered_map<KTString, GvarElt> gvars_;
    std::unordered_map<const KTObject*, Names> namesOfObject_;
    int executeDepth_ = 0;
    int lineNumber_ = 0;
};
