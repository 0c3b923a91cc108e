#pragma once

#include <wx/cursor.h>

#include <map>
#include <memory>
#include <string_view>

#include "ui/canvas/objecteditor.h"

class KTString;
class wxKeyboardState;

/// The modifier keys as the tools read them. Window managers keep Alt with a mouse button to themselves, so Ctrl and
/// Shift together count as Alt alone.
struct uiModifiers {
    explicit uiModifiers(const wxKeyboardState& keys);
    bool ctrl, shift, alt;
};

/// Snapping and the mapping from pixels leave errors in the last digit: 5.300000000000001 becomes 5.3.
double uiWithoutRoundingError(double coordinate);

/// The base of the editor's tools. A gesture (a drag, a rubber band, a held arrow key) changes the document live and
/// ends in one statement or in none. Only one is under way at a time; meanwhile remote lines wait, and the windows
/// offer no command.
class uiEditorTool : public UICObjectEditor {
    KT_DECLARE_CLASS(uiEditorTool)
public:
    uiEditorTool();
    ~uiEditorTool() override;

    /// Of any tool in any window.
    static bool IsAnyDragging();
    /// For Escape. False when there was no gesture to cancel.
    static bool CancelAnyDrag();
    /// Cancels the gesture if it is on that canvas: before its document is replaced or its window closes.
    static void CancelDragOn(const uiCanvas* canvas);

    bool IsDragging() const;
    /// Puts back what the gesture has changed and frees the mouse. Does nothing without a gesture.
    void CancelDrag();
    /// Both also cancel the gesture of a tool to which this one has passed the mouse on.
    void OnCaptureLost() override;
    void OnEditeeUnset() override;

protected:
    enum class Mouse { kFree, kCaptured };

    /// Cancels the gesture of another tool.
    void BeginGesture(Mouse mouse = Mouse::kCaptured);
    /// Comes before the statement, which may open a message box or delete the tool.
    void EndGesture();
    /// The gesture has ended already: take back what it did.
    virtual void OnDragCancelled() {}
    /// In a field of the status bar of the canvas's window, if it has that field.
    void ShowStatus(const KTString& text, int field = 0) const;
    /// One of the program's pictures; the name is a literal.
    const wxCursor& GetNamedCursor(std::string_view name) const;

private:
    struct Gesture;

    std::unique_ptr<Gesture> gesture_;
    mutable std::map<std::string_view, wxCursor> cursors_;
};
