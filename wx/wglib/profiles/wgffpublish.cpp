/*
 * Gives scripts access to the far field of a mode: the option set that all modes share and, while
 * there is a record, its arrays and peak widths. "update" creates the record if needed and brings
 * the mode's own profile up to date; "unalloc" drops the record.
 */
#include "wx/wglib/profiles/wgffpublish.h"

#include "common/commands/ktcommand.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/profiles/modecommandscope.h"
#include "wx/wglib/profiles/wgfsoptions.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(wgFFPublish, KTObject)

void wgFFPublish::OnPublish() {
    KTObject::OnPublish();
    wgFSoptions& options = wgFSoptions::Global();
    if (IsAskedFor("opts")) options.SetNameSpace(GetNameSpace());
    PublishVar("opts", options, "farfield calculator params");
    // Without a record these names are not published at all, so a script has to call "update"
    // before it asks for them.
    if (record_) {
        PublishObj("xdata", PublishContainerArray1d(record_->xdata), "x-grid");
        PublishObj("ydata", PublishContainerArray1d(record_->ydata), "y-grid");
        PublishObj("data", PublishContainerArray2d(record_->data), "projection data");
        PublishVar("hpeakwidth", record_->hpeakwidth, "[deg|um] farfield width in horl-direction");
        PublishVar("vpeakwidth", record_->vpeakwidth, "[deg|um] farfield width in vert-direction");
    }
    PublishFunction(
        "update",
        [this](KTCommandArgList& call) {
            const wgModeCommandScope scope(call, owner_);
            if (!scope) return;
            // A record that exists is kept, so repeated updates do not replace its arrays.
            if (!record_) record_ = std::make_unique<wgFFData>();
            owner_->profile.Update();
        },
        "calc farfield");
    PublishFunction(
        "unalloc", [this] { record_.reset(); }, "free farfield engine resources");
}
