#pragma once

#include "circuit/blocks/vqbbdatabase.h"
#include "editor/objects/ktclipboard.h"
#include "editor/options/circuitsettings.h"
#include "support/scriptedproject.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

/// Beside the project `p`, the open library `lib` with one block, `b`, whose variables are `v`. The library folder is
/// the working folder.
class Blocks : public ScriptedProject {
protected:
    Blocks() {
        CircuitSettings.bbLibDirPath = folder.Path().string();
        Do("app.addsubnode(VqBBLibProject,Lib); Ref& lib = app.findnode(Lib)");
        Do("lib.addsubnode(VqBB,\"Delay line\"); Ref& b = lib.subnodes[1]; Ref& v = b.bbvariables");
    }
    ~Blocks() override {
        Do("app.closeall()");
        ktGetClipboard().Clear();
        VqBBDatabase::RemoveLibraries();
        CircuitSettings = {};
    }

    /// Gives the block the circuit `m`: a section of length "Len", with one contact, and labels on all three terminals.
    void DrawDelayLine() {
        Do("v.addbbvariable(Len,2); v.setbbvariabledefault(Len,100)");
        Do("b.addsubnode(VqBBDevice,Inside); Ref& m = b.subnodes[1].vqbbdevice; Ref& labels = m.labelslist");
        Do("Ref& s = m.addgainwgsection(1,4,0); s.length=Len");
        Do("labels.setportlabel(1,1); labels.setportlabel(1,2); labels.setcontactlabel(1,1)");
    }

    /// Saves the library as "parts.bbl", and returns the file from the library's own block on.
    std::string SavedLibrary() {
        Do("lib.savetofile(parts.bbl)");
        const std::string text = folder.Read("parts.bbl");
        return text.substr(text.find("\nend\n") + 5);
    }

    /// Closes the library and opens this text in its place; returns what went wrong.
    std::string Reopen(const std::string& text) {
        folder.Write("parts.bbl", text);
        FailureOf("lib.close()");
        const std::string failure = FailureOf("app.openproject(parts.bbl)");
        FailureOf("Ref& lib = app.findnode(Lib); Ref& b = lib.subnodes[1]; Ref& v = b.bbvariables");
        return failure;
    }

    std::string TakeWarnings() { return std::exchange(lines.warnings, ""); }
};

/// The first occurrence, which must be there.
inline std::string Replaced(std::string text, const std::string& from, const std::string& to) {
    return text.replace(text.find(from), from.size(), to);
}
