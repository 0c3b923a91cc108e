#include <wx/app.h>
#include <wx/image.h>

#include "ui/toolkit/layouts.h"

/// The application of window tests that need the toolkit but no application framework.
class PlainTestApp : public wxApp {
public:
    bool OnInit() override {
        SetExitOnFrameDelete(false);
        wxInitAllImageHandlers();
        return ktLoadLayouts(ktCoreDLLInstanceHandle) && ktLoadLayouts(nullptr);
    }
};

wxIMPLEMENT_APP_NO_MAIN(PlainTestApp);
