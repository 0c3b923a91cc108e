#pragma once

#include <wx/fileconf.h>
#include <wx/log.h>

#include "common/text/ktstring.h"

/// The store of the user's settings: one file, replaced whole. Texts come back as they were written ("$HOME" stays),
/// and neither a damaged file nor a failed write opens a message box.
class wxRegConfig : public wxFileConfig {
public:
    /// The file need not exist; its folder must, by the time of Flush.
    explicit wxRegConfig(const KTString& path) : wxRegConfig(path, wxLogNull()) {}
    ~wxRegConfig() override;

    /// False when the file cannot be written.
    bool Flush(bool currentOnly = false) override;

private:
    wxRegConfig(const KTString& path, const wxLogNull& whileReading);
};
