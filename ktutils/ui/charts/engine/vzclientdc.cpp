/*
 * Lends a memory context over the canvas's picture for drawing into a widget; nested objects are
 * chained through the widget's liveContext_, so they must end in the reverse order of their
 * making.
 */
#include "ui/charts/engine/vzclientdc.h"

#include <wx/dcmemory.h>
#include <wx/window.h>

#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"

vzClientDC::vzClientDC(vzPlotraneW* widget, bool share) {
    if (!widget) return;
    if (!widget->getCanvas()) {
        vzError("widget not registered with a canvas!", widget->GetMessageParent());
        return;
    }
    widget_ = widget;
    enclosing_ = std::exchange(widget->liveContext_, this);
    shared_ = share && enclosing_;
}

vzClientDC::~vzClientDC() {
    // The widget may have been destroyed meanwhile, so its address is looked up before it is
    // touched.
    if (!vzPlotraneW::ValidObject(widget_)) return;
    widget_->liveContext_ = enclosing_;
    widget_->RefreshWidget();
}

wxDC* vzClientDC::GetWXDC() {
    if (!IsOK()) return nullptr;
    if (shared_) return enclosing_->GetWXDC();
    if (!dc_) {
        dc_ = std::make_unique<wxMemoryDC>();
        auto* const owner = dynamic_cast<vzPictureOwner*>(widget_->getCanvas());
        wxBitmap nowhere(1, 1);
        // Without a picture the drawing goes to a single pixel and is lost, but the caller still
        // gets a context.
        dc_->SelectObject(owner ? owner->GetPicture() : nowhere);
        widget_->SetupDC(dc_.get());
    }
    return dc_.get();
}
