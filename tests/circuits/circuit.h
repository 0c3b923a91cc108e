#pragma once

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "editor/objects/ktclipboard.h"
#include "support/scriptedproject.h"
#include "ui/projects/nodeclipboard.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// The circuit `d` of the node `c`, in a project with the variable w = 0.25.
class Circuit : public ScriptedProject {
protected:
    Circuit() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,0.25)");
        Do("p.addsubnode(VqDevice,C)");
        NameCircuit();
    }
    ~Circuit() override { ktGetClipboard().Clear(); }

    /// Again after opening, undoing or redoing.
    void NameCircuit() { Do("Ref& c = p.findnode(C); Ref& d = c.vqdevice"); }
    VqDeviceNode& Node() { return At<VqDeviceNode>("c"); }
    VqDevice& Device() { return *Node().GetCircuit(); }
    template <class T>
    T& Object(int index) {
        return dynamic_cast<T&>(*Device().GetObjectAt(index));
    }

    std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (const auto& object : Device().GetObjects())
            names.push_back(object->GetName().Empty() ? object->GetTypeName() : object->GetName().Str());
        return names;
    }

    std::string Record() {
        TextBlock block;
        EXPECT_TRUE(Node().WriteTB(block));
        return std::string(block.Text());
    }
    /// Has the node read the text, and returns the complaints; none when it took it.
    std::string Read(const std::string& record) {
        lines.warnings.clear();
        TextBlock block;
        const bool read = block.LoadBlock(record.c_str()) && Node().ReadTB(block);
        const std::string complaints = TakeError() + lines.warnings;
        NameCircuit();
        return read ? "" : complaints.empty() ? "refused without a word" : complaints;
    }

    /// As an editor does it: one step that can be undone. "d." stands for the circuit's path.
    void Edit(const std::string& statements) {
        KTString text = "\n" + statements;
        text.GSub("\nd.", "\n" + Device().GetPath() + ".");
        Node().GetCommandManager().Execute(Trimmed(text));
        ASSERT_EQ(TakeError(), "") << statements;
    }
    void Undo() {
        Node().GetCommandManager().Undo();
        NameCircuit();
    }
    void Redo() {
        Node().GetCommandManager().Redo();
        NameCircuit();
    }

    static void PutOnClipboard(const std::string& text) {
        TextBlock block;
        ASSERT_TRUE(block.LoadBlock(text.c_str()));
        ktCopyBlockToLocalClipboard(block);
    }
};

/// From the first `from` on, up to and including the next `upTo`; both must be there.
inline std::string Replaced(std::string text, const std::string& from, const std::string& to,
                            const std::string& upTo = "") {
    const std::size_t first = text.find(from);
    if (first == text.npos) throw std::runtime_error("not in the text: " + from);
    return text.replace(first, text.find(upTo, first + from.size()) + upTo.size() - first, to);
}

/// The whole line that holds `part`.
inline std::string WithLine(const std::string& text, const std::string& part, const std::string& line) {
    const std::size_t place = text.find(part);
    if (place == text.npos) throw std::runtime_error("not in the text: " + part);
    return text.substr(0, text.rfind('\n', place) + 1) + line + text.substr(text.find('\n', place));
}

MATCHER_P2(IsAt, z, x, "") {
    *result_listener << "which is at " << arg.x << ", " << arg.y;
    return std::abs(arg.x - z) < 1e-9 && std::abs(arg.y - x) < 1e-9;
}
