#pragma once

#include <wx/utils.h>

#include <optional>
#include <vector>

/// Disables the top-level windows that exist, for as long as it lives. Unlike with the toolkit's wxWindowDisabler,
/// the keys afterwards go to the same control as before.
class ktWindowDisabler {
public:
    explicit ktWindowDisabler(wxWindow* exempt = nullptr);
    ~ktWindowDisabler();
    ktWindowDisabler(const ktWindowDisabler&) = delete;
    ktWindowDisabler& operator=(const ktWindowDisabler&) = delete;

private:
    struct FocusedWidget;

    std::vector<FocusedWidget> focused_;
    std::optional<wxWindowDisabler> disabler_;
};
