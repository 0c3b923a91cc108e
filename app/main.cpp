#include <wx/wx.h>

class VqApp : public wxApp {
public:
    bool OnInit() override { return (new wxFrame(nullptr, wxID_ANY, "Trelion"))->Show(); }
};

wxIMPLEMENT_APP(VqApp);
