#pragma once

#include <vector>

#include "common/files/textblock.h"
#include "ui/projects/ktprojnode.h"

class ktNamedVariable;

// Raised on ktVariablesNode::GetEventSource, with the node as data1 and the ktNamedVariable* as data2.
inline constexpr int KTEVT_VARIABLE_ADDED = 16;
inline constexpr int KTEVT_VARIABLE_WILL_REMOVE = 17;
/// data2 is the address that the variable had.
inline constexpr int KTEVT_VARIABLE_REMOVED = 18;
inline constexpr int KTEVT_VARIABLE_RENAMED = 19;
inline constexpr int KTEVT_VARIABLE_RAISED = 20;
inline constexpr int KTEVT_VARIABLE_LOWERED = 21;
inline constexpr int KTEVT_VARIABLE_SET = 22;

/// Defines variables that every expression of the project can use. They live in the project's name space, and go
/// when the node goes. What an operation refuses goes to `error`.
class ktVariablesNode : public ktProjectNode {
    KT_DECLARE_CLASS(ktVariablesNode)
public:
    ~ktVariablesNode() override;

    static constexpr int getTextBlockVersionMajor() { return 1; }
    static constexpr int getTextBlockVersionMinor() { return 0; }
    static constexpr TBlockSig getTextBlockSignature() {
        return {"ktVariablesNode", getTextBlockVersionMajor(), getTextBlockVersionMinor()};
    }
    static constexpr bool CanReadTextBlockVersion(int major, int minor) {
        return major == getTextBlockVersionMajor() && minor == getTextBlockVersionMinor();
    }

    int GetNumVariables() const { return static_cast<int>(codes_.size()); }
    /// Counted from 0; null outside the list.
    ktNamedVariable* GetVariable(int position) const;
    /// Null unless it is one of this node's.
    ktNamedVariable* GetVariable(const KTString& name) const;

    void AddVariable(const KTString& name);
    void RemoveVariable(const KTString& name);
    void RenameVariable(const KTString& oldName, const KTString& newName);
    /// One place towards the start.
    void RaiseVariable(const KTString& name) { MoveVariable(name, -1, KTEVT_VARIABLE_RAISED); }
    void LowerVariable(const KTString& name) { MoveVariable(name, +1, KTEVT_VARIABLE_LOWERED); }
    void SetVariable(const KTString& name, const KTString& expression);

    ktEventSource& GetEventSource() { return variableEvents_; }

    bool PreloadVariables(TextBlock& block) override;
    /// Takes over the preloaded variables that the block names, and defines those that do not exist.
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;

    bool CanEnShow() const override { return true; }
    bool CanShowAsText() const override { return false; }

protected:
    void OnPublish() override;

private:
    ktNameSpace* Scope() const;
    ktNamedVariable* FindOrFail(const KTString& name) const;
    ktNamedVariable* OwnOrFail(const KTString& name) const;
    int PositionOf(const KTString& name) const;
    int PositionOrFail(const KTString& name) const;
    void Take(const ktNamedVariable& variable);
    void MoveVariable(const KTString& name, int step, int eventId);
    void DeleteVariable(int position);
    void DeleteVariables();
    void Announce(int eventId, void* variable);

    std::vector<int> codes_;                   ///< in the order of display
    const ktNameSpace* codesScope_ = nullptr;  ///< the name space that the codes belong to; only compared
    ktEventSource variableEvents_;
};
