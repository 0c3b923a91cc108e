#include "circuit/blocks/vqbbvariables.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/files/textblock.h"
#include "common/records/blocktypes.h"
#include "common/records/recordline.h"
#include "ui/projects/ktprojnode.h"

namespace {

constexpr TBlockSig kListSignature{"VqBBVariablesList", 1, 0};

bool NameOrFail(VqBBVariableBase& variable, const KTString& name) {
    if (variable.SetName(name)) return true;
    error.set("%s building block variable name %s\n", ktNamedVariable::IsNameValid(name) ? "Duplicate" : "Invalid",
              Excerpt(name).Chars());
    return false;
}

}  // namespace

VqBBVariableBase* VqBBVariables::FindVariable(const KTString& name) const {
    for (const auto& variable : variables_)
        if (variable->GetName() == name) return variable.get();
    error.set("Trelion building block variable %s not found\n", Excerpt(name).Chars());
    return nullptr;
}

void VqBBVariables::Insert(std::unique_ptr<VqBBVariableBase> variable) {
    const auto endOfItsType = std::ranges::upper_bound(variables_, variable->GetType(), {}, &VqBBVariableBase::GetType);
    variables_.insert(endOfItsType, std::move(variable));
}

void VqBBVariables::AddVariable(const KTString& name, VqBBVariableBase::Type type) {
    auto variable = VqBBVariableBase::Create(type, scope_);
    if (!variable) return ktRefuseCall("the type is 1 (integer), 2 (real) or 3 (complex)");
    if (NameOrFail(*variable, name)) Insert(std::move(variable));
}

void VqBBVariables::RemoveVariable(const KTString& name) {
    const auto position = std::ranges::find(variables_, FindVariable(name), &Variables::value_type::get);
    if (position == variables_.end()) return;
    // Out of the list before it is deleted, which the listeners of the name space hear of.
    const std::unique_ptr<VqBBVariableBase> removed = std::move(*position);
    variables_.erase(position);
}

void VqBBVariables::RenameVariable(const KTString& oldName, const KTString& newName) {
    if (VqBBVariableBase* variable = FindVariable(oldName)) NameOrFail(*variable, newName);
}

void VqBBVariables::SetDefault(const KTString& name, const KTString& expression) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetDefaultValue(expression);
}

void VqBBVariables::SetEditable(const KTString& name, bool editable) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetEditable(editable);
}

void VqBBVariables::SetDescription(const KTString& name, const KTString& text) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetDescription(text);
}

void VqBBVariables::SetUnits(const KTString& name, const KTString& text) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetUnits(text);
}

void VqBBVariables::SetMin(const KTString& name, const KTString& expression) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetRangeMin(expression);
}

void VqBBVariables::SetMax(const KTString& name, const KTString& expression) {
    if (VqBBVariableBase* variable = FindVariable(name)) variable->SetRangeMax(expression);
}

bool VqBBVariables::CheckVariables(KTString& message) const {
    for (const auto& variable : variables_) {
        const KTString subject = "   BB variable \"" + variable->GetName() + "\": ";
        if (!variable->IsRangeValid())
            message += subject + "range parameters invalid\n";
        else if (!variable->IsDefaultInRange())
            message += subject + "default value lies outside specified allowed range\n";
    }
    return message.Empty();
}

// The record

void VqBBVariables::WriteVariablesList(FBuff& out) const {
    TextBlock list;
    list.StartWrite(kListSignature);
    for (const auto& variable : variables_) {
        TextBlock block;
        variable->WriteTB(block);
        list.Append(block);
    }
    list.EndWrite();
    out.Append(list);
}

bool VqBBVariables::ReadVariablesList(FBuff& in) {
    TextBlock list;
    if (!list.LoadBlock(in)) return ktRefuseLine("Failed to load building block variables list text block\n");
    if (!list.CheckStartRead(kListSignature)) return false;

    variables_.clear();
    while (!list.EOB()) {
        TextBlock block;
        const bool isBlock = block.LoadBlock(list);
        auto variable = isBlock ? VqBBVariableBase::CreateFor(block, scope_) : nullptr;
        if (isBlock && !variable) {
            if (!ktCheckBlockType(block, kListSignature.type)) return false;
            continue;
        }
        if (!variable || !variable->ReadTB(block))
            return ktRefuseLine("Failed to load building block variables text block\n");
        Insert(std::move(variable));
    }
    // Only now: a default or a bound may name a variable further down.
    for (const auto& variable : variables_) variable->WarnIfDefaultIsOutOfRange();
    return true;
}

// Commands

void VqBBVariables::OnPublish() {
    using Arguments = KTCommandArgList;
    const auto publish = [this](const char* name, int count, auto edit, const char* description) {
        PublishFunction(
            name,
            [this, count, edit](Arguments& arguments) {
                if (!ktCheckCount(arguments, count)) return;
                edit(arguments);
                if (!error) RaisePropChanged(owner_.getEventNode());
            },
            description);
    };
    const auto withText = [this](auto setter) {
        return [this, setter](Arguments& a) { (this->*setter)(a[1].Text(), a[2].Text()); };
    };
    const auto add = [this](Arguments& a) {
        if (const int type = a[2].to_int(); !error) AddVariable(a[1].Text(), VqBBVariableBase::Type{type});
    };
    const auto remove = [this](Arguments& a) { RemoveVariable(a[1].Text()); };
    const auto setEditable = [this](Arguments& a) {
        if (const bool editable = a[2].to_bool(); !error) SetEditable(a[1].Text(), editable);
    };

    KTObject::OnPublish();
    publish("addbbvariable", 2, add, "( name, type ): add building block variable");
    publish("removebbvariable", 1, remove, "( name ): remove building block variable");
    publish("renamebbvariable", 2, withText(&VqBBVariables::RenameVariable),
            "( oldname, newname ): rename building block variable");
    publish("setbbvariabledefault", 2, withText(&VqBBVariables::SetDefault),
            "( name, expression ): set building block variable default");
    publish("setbbvariableeditable", 2, setEditable, "( name, iseditable ): set building block variable editable");
    publish("setbbvariabledscr", 2, withText(&VqBBVariables::SetDescription),
            "( name, description ): set building block variable description");
    publish("setbbvariableunits", 2, withText(&VqBBVariables::SetUnits),
            "( name, units ): set building block variable units");
    publish("setbbvariablemin", 2, withText(&VqBBVariables::SetMin),
            "( name, min ): set building block variable minimum allowed value");
    publish("setbbvariablemax", 2, withText(&VqBBVariables::SetMax),
            "( name, max ): set building block variable maximum allowed value");
}
