#include <wx/eventfilter.h>
#include <wx/listbox.h>

namespace {

/// After a click on a line that ended in a message, GTK takes the next one there for a double click, however late it
/// comes, and leaves the line unselected. A true double click finds it selected.
class FirstClickFilter : private wxEventFilter {
public:
    FirstClickFilter() { wxEvtHandler::AddFilter(this); }
    ~FirstClickFilter() override { wxEvtHandler::RemoveFilter(this); }

private:
    int FilterEvent(wxEvent& event) override {
        if (event.GetEventType() != wxEVT_LISTBOX_DCLICK) return Event_Skip;
        auto* list = dynamic_cast<wxListBox*>(event.GetEventObject());
        const int line = static_cast<wxCommandEvent&>(event).GetInt();
        if (!list || list->HasMultipleSelection() || line == wxNOT_FOUND || list->IsSelected(line)) return Event_Skip;
        list->SetSelection(line);
        event.SetEventType(wxEVT_LISTBOX);
        return Event_Skip;
    }
};

FirstClickFilter filter;

}  // namespace
