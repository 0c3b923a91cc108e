#pragma once

#include <memory>
#include <vector>

#include "circuit/blocks/vqbbscope.h"
#include "circuit/blocks/vqbbvariable.h"
#include "common/objects/ktobject.h"

class FBuff;
class ktProjectNode;

/// The variables that the author of a building block has defined. Refusals and unknown names are warnings.
class VqBBVariables : public KTObject {
public:
    using Variables = std::vector<std::unique_ptr<VqBBVariableBase>>;

    /// Statements that edit the variables count as changes of the owner.
    explicit VqBBVariables(ktProjectNode& owner) : owner_(owner) {}

    /// The integer ones, then the real, then the complex ones.
    const Variables& GetAll() const { return variables_; }
    /// Null, with an error, when there is none.
    VqBBVariableBase* FindVariable(const KTString& name) const;

    void AddVariable(const KTString& name, VqBBVariableBase::Type type);
    void RemoveVariable(const KTString& name);
    void RenameVariable(const KTString& oldName, const KTString& newName);
    void SetDefault(const KTString& name, const KTString& expression);
    void SetEditable(const KTString& name, bool editable);
    void SetDescription(const KTString& name, const KTString& text);
    void SetUnits(const KTString& name, const KTString& text);
    void SetMin(const KTString& name, const KTString& expression);
    void SetMax(const KTString& name, const KTString& expression);

    /// Appends a line for each invalid range and each default outside its range; true when `message` stays empty.
    bool CheckVariables(KTString& message) const;

    ktNameSpace* GetNameSpace() override { return &scope_; }
    void SetLam0(double wavelength) { scope_.SetLam0(wavelength); }

    void WriteVariablesList(FBuff& out) const;
    /// Replaces the variables by those of the buffer's next block.
    bool ReadVariablesList(FBuff& in);

protected:
    void OnPublish() override;

private:
    void Insert(std::unique_ptr<VqBBVariableBase> variable);

    ktProjectNode& owner_;
    VqBBScope scope_;
    Variables variables_;
};
