#pragma once

#include <optional>
#include <string>
#include <utility>

#include "ui/dialogs/ddialogb.h"

/// The binding of one variable to one control.
class DDparm {
public:
    explicit DDparm(DControlRef controlRef) : control(std::move(controlRef)) {}
    virtual ~DDparm() = default;

    /// Checks the control's class and prepares it.
    virtual void Setup(wxWindow&) {}
    /// Variable to control.
    virtual void Set(wxWindow& window) const = 0;
    /// Why what the control holds cannot be stored, as a sentence; empty when it can.
    virtual std::string FindFault(const wxWindow&) const { return {}; }
    /// What the control shows for the variable; empty where nothing typed can be wrong.
    virtual std::string Text() const { return {}; }
    /// Control to variable, when there is no fault. True when the variable changed.
    virtual bool Get(wxWindow&) { return false; }

    virtual bool TakesExpression() const { return false; }

    const DControlRef control;
    /// While the control has the colour of a wrong entry: the text of the variable that did not take it.
    std::optional<std::string> refusedBy;
};
