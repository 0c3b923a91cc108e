#pragma once

#include <wx/event.h>

class wxPropEditorRow;

/// What a property grid tells the windows above it.
class wxPropEditorEvent : public wxNotifyEvent {
public:
    explicit wxPropEditorEvent(wxEventType type = wxEVT_NULL, int id = 0, wxPropEditorRow* row = nullptr)
        : wxNotifyEvent(type, id), row_(row) {}

    wxPropEditorRow* GetRow() const { return row_; }
    wxEvent* Clone() const override { return new wxPropEditorEvent(*this); }

private:
    wxPropEditorRow* row_;

    wxDECLARE_DYNAMIC_CLASS(wxPropEditorEvent);
};

/// A veto keeps the selection where it is.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_SEL_CHANGING, wxPropEditorEvent);
wxDECLARE_EVENT(wxEVT_PROPEDITOR_SEL_CHANGED, wxPropEditorEvent);
/// The last moment to change the value that the editing control will show.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_SHOW_EDITOR, wxPropEditorEvent);
/// Can be vetoed.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_START_EDIT, wxPropEditorEvent);
/// An edit was accepted, even one that left the value as it was. The handler may clear and refill the grid.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_CHANGED, wxPropEditorEvent);
/// An edit was accepted or cancelled.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_END_EDIT, wxPropEditorEvent);
/// Escape was pressed with no edit open; the event has no row.
wxDECLARE_EVENT(wxEVT_PROPEDITOR_CLOSE, wxPropEditorEvent);

using wxPropEditorEventFunction = void (wxEvtHandler::*)(wxPropEditorEvent&);
/// The entry of an event table for one of these types.
#define EVT_PROPEDITOR(type, handler) wx__DECLARE_EVT0(type, wxEVENT_HANDLER_CAST(wxPropEditorEventFunction, handler))
