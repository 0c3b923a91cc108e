/*
 * Holds the settings of a scan and a list of actions, and offers both to scripts and records. The
 * single values are declared in the constructor, and the base class handles them by name; the
 * actions are a plain vector, so publishing, copying, comparing, writing and reading them is coded
 * here. Script commands check their index before they call the public methods, which ignore a bad
 * one. Both count from 1, while the vector is reached with i - 1. WriteContent and ReadContent
 * must keep the same order of lines.
 */
#include "structure/fdtd/ktscannerparameters.h"

#include <algorithm>
#include <optional>

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/objects/diffscript.h"

KT_IMPLEMENT_CLASS(ktScannerParameters, ktAppObject)

namespace {

constexpr char kRangeLine[] = "scanvariablefrom scanvariableto scanvariablestep";
constexpr ktRecordLine kNumActions("numscanneractions", std::identity());
constexpr ktRecordLine kNumber("", std::identity());

/// The texts of an action that stand before its colour.
constexpr std::pair<const char*, KTString ktScannerAction::*> kLeadingTexts[] = {
    {"description", &ktScannerAction::description},
    {"command", &ktScannerAction::command},
    {"resultname", &ktScannerAction::resultname},
    {"resultlabel", &ktScannerAction::resultlabel},
    {"resultdescription", &ktScannerAction::resultdescription}};

// For i = 2 and the field "command" this gives "scanneraction2command". The reader passes the same
// text along, to name the line it expects.
KTString ActionComment(int i, const char* field) {
    return "scanneraction" + numtoA(i) + field;
}

/// Nothing is escaped: the comment shows where the text ends. A line end would derail the reader, and becomes a blank.
void WriteText(FBuff& out, KTString text, const KTString& comment) {
    // The text is a copy, so the object keeps its line ends; a pair of \r and \n comes back from
    // the record as two blanks.
    text.GSub('\n', " ");
    text.GSub('\r', " ");
    out.Append("\"" + text + "\" // " + comment + "\n");
}

// The order must match the parameters of the lambdas set and add in OnPublish, or a statement
// would fill the wrong fields. The index is given for setscanneraction and left out for
// addscanneraction.
KTString ActionStatement(const KTString& path, const char* command, const ktScannerAction& action, auto... index) {
    return ktScriptLine(Call(path, command, index..., action.description, action.command, action.resultname,
                             action.resultlabel, action.resultdescription, action.plotcolour, action.exportfilename));
}

}  // namespace

ktScannerParameters::ktScannerParameters() {
    // WriteContent and ReadContent look the values up by these names, so a name changed here must
    // change there too.
    Declare("scannerenabled", &enabled, "1 to scan or 0 to perform a single calculation");
    Declare("scanvariablename", &variableName, "name of the variable to scan");
    Declare("scanvariablefrom", &from, "value from which to scan the variable");
    Declare("scanvariableto", &to, "value to which to scan the variable");
    Declare("scanvariablestep", &step, "step by which to scan the variable");
}

void ktScannerParameters::OnPublish() {
    using Scanner = ktScannerParameters;
    using Text = const KTString&;
    const auto has = [this](int i) { return ktCheckIndex("scanner action", i, GetNumActions()); };
    const auto getter = [=, this](KTString ktScannerAction::*field) {
        return [=, this](int i) { return has(i) ? std::optional(actions_[i - 1].*field) : std::nullopt; };
    };
    // The braces fill ktScannerAction in the order of its members. Five texts in a row have the
    // same type, so the compiler would not notice two that were swapped.
    const auto set = [=, this](int i, Text description, Text command, Text name, Text label, Text resultDescription,
                               int colour, Text file) {
        if (has(i)) SetAction(i, {description, command, name, label, resultDescription, colour, file});
    };
    const auto add = [this](Text description, Text command, Text name, Text label, Text resultDescription, int colour,
                            Text file) {
        AddAction({description, command, name, label, resultDescription, colour, file});
    };
    const auto remove = [=, this](int i) {
        if (has(i)) RemoveAction(i);
    };
    // RaiseAction passes over the first action in silence, but a script is to be told, so the
    // refusal is made here. The list changes only while error is not set.
    const auto raise = [=, this](int i) {
        if (has(i) && i == 1) ktRefuseCall("scanner action 1 is the first already");
        if (!error) RaiseAction(i);
    };
    const auto lower = [=, this](int i) {
        if (has(i) && i == GetNumActions()) ktRefuseCall(ktFormat("scanner action %d is the last already", i));
        if (!error) LowerAction(i);
    };

    PublishValues();
    PublishCommand("getnumscanneractions", &Scanner::GetNumActions,
                   "(): get the number of actions to be performed after each calculation in the scan");
    PublishCommand("getscanneractiondescription", getter(&ktScannerAction::description),
                   "( index ): get the description of the specified scanner action");
    PublishCommand("getscanneractioncommand", getter(&ktScannerAction::command),
                   "( index ): get the command for the specified scanner action");
    PublishCommand("setscanneraction", set,
                   "( index, description, command, resultname, resultlabel, resultdescription, plotcolour, "
                   "exportfilename ): set the specified action to be performed after each calculation in the scan");
    PublishCommand("addscanneraction", add,
                   "( description, command, resultname, resultlabel, resultdescription, plotcolour, exportfilename ): "
                   "add an action to be performed after each calculation in the scan");
    PublishCommand("removescanneraction", remove,
                   "( index ): remove the specified action to be performed after each calculation in the scan");
    PublishCommand("raisescanneraction", raise,
                   "( index ): raise the specified action in the list of actions to be performed after each "
                   "calculation in the scan");
    PublishCommand("lowerscanneraction", lower,
                   "( index ): lower the specified action in the list of actions to be performed after each "
                   "calculation in the scan");
}

// Actions

void ktScannerParameters::SetActions(std::vector<ktScannerAction> actions) {
    const ktChange change(*this);
    actions_ = std::move(actions);
}

void ktScannerParameters::AddAction(ktScannerAction action) {
    const ktChange change(*this);
    actions_.push_back(std::move(action));
}

void ktScannerParameters::SetAction(int i, ktScannerAction action) {
    if (!HasAction(i)) return;
    // Built after the index check, so that an ignored index makes no ktChange, and alive until the
    // method returns, so that it spans the edit.
    const ktChange change(*this);
    actions_[i - 1] = std::move(action);
}

void ktScannerParameters::RemoveAction(int i) {
    if (!HasAction(i)) return;
    const ktChange change(*this);
    actions_.erase(actions_.begin() + (i - 1));
}

void ktScannerParameters::RaiseAction(int i) {
    if (!HasAction(i) || i == 1) return;
    const ktChange change(*this);
    // With i = 3 this swaps elements 1 and 2 of the vector. The test above turns i = 1 away, as it
    // would reach for element -1.
    std::swap(actions_[i - 2], actions_[i - 1]);
}

void ktScannerParameters::LowerAction(int i) {
    // Lowering an action means raising the one after it. With three actions, 1 raises 2, while 3
    // asks for 4, which RaiseAction ignores.
    if (HasAction(i)) RaiseAction(i + 1);
}

// Copies

void ktScannerParameters::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktParameterSet::CopyFrom(source, map);
    // The actions are not declared, so the base class does not copy them. The cast is unchecked:
    // source must be of this class.
    actions_ = static_cast<const ktScannerParameters&>(source).actions_;
}

// Each wanted action takes the place of the next old one that is worth keeping; those before that one go.
KTString ktScannerParameters::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    const std::vector<ktScannerAction>& wanted = static_cast<const ktScannerParameters&>(edited).actions_;
    const int numOld = GetNumActions(), numWanted = static_cast<int>(wanted.size());
    const auto stays = [&](int old, int place) {
        if (actions_[old - 1] == wanted[place - 1]) return true;
        if (old < numOld && place < numWanted) return actions_[old] == actions_[place];
        return old == numOld && place == numWanted;
    };

    const KTString path = GetPath();
    KTString script = "";
    int old = 1;
    // At each step the list, as the script has changed it so far, holds the wanted actions before
    // place and then the old ones from old on, so number place is the old action at hand. With old
    // {A, B} and wanted {B}, A is removed as number 1; B then matches and needs no statement.
    for (int place = 1; place <= numWanted; ++place, ++old) {
        for (; old <= numOld && !stays(old, place); ++old)
            script += ktScriptLine(Call(path, "removescanneraction", place));
        const ktScannerAction& action = wanted[place - 1];
        if (old > numOld)
            script += ActionStatement(path, "addscanneraction", action);
        else if (actions_[old - 1] != action)
            script += ActionStatement(path, "setscanneraction", action, place);
    }
    // Each removal moves the rest up, so the number stays the same: old {A, B, C} and wanted {A}
    // give two removals of number 2.
    for (; old <= numOld; ++old) script += ktScriptLine(Call(path, "removescanneraction", numWanted + 1));
    return script;
}

// Records

bool ktScannerParameters::WriteContent(FBuff& out) {
    WriteLine(out, "scannerenabled");
    WriteText(out, variableName, "scanvariablename");
    WriteLine(out, kRangeLine);
    kNumActions.Write(out, GetNumActions());
    for (int i = 1; const ktScannerAction& action : actions_) {
        for (const auto& [name, field] : kLeadingTexts) WriteText(out, action.*field, ActionComment(i, name));
        kNumber.WithComment(ActionComment(i, "plotcolour")).Write(out, action.plotcolour);
        WriteText(out, action.exportfilename, ActionComment(i++, "exportfilename"));
    }
    return true;
}

bool ktScannerParameters::ReadContent(TextBlock& in) {
    if (!ReadLine(in, "scannerenabled", "scanner") ||
        !ktReadQuotedLine(in, variableName, "scanner", "scanvariablename"))
        return false;
    int count = 0;
    if (!ReadLine(in, kRangeLine, "scanner") || !kNumActions.Read(in, count, "scanner")) return false;
    // The old list goes only once the count has been read. ReadAction appends one action per call,
    // which moves the loop on; a count of 0 or less leaves the list empty. After a failure, the
    // actions read until then remain.
    actions_.clear();
    while (GetNumActions() < count)
        if (!ReadAction(in)) return false;
    return true;
}

bool ktScannerParameters::ReadAction(TextBlock& in) {
    ktScannerAction action;
    const int i = GetNumActions() + 1;
    for (const auto& [name, field] : kLeadingTexts)
        if (!ktReadQuotedLine(in, action.*field, "scanner", ActionComment(i, name))) return false;
    if (!kNumber.Read(in, action.plotcolour)) return RefuseLine(in, ActionComment(i, "plotcolour"), "scanner");
    if (!ktReadQuotedLine(in, action.exportfilename, "scanner", ActionComment(i, "exportfilename"))) return false;
    // Appended only when all seven lines have been read, so the list never gets half an action.
    actions_.push_back(std::move(action));
    return true;
}
