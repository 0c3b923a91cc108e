/*
 * Links a part to its document, whose name space it takes, and passes assignments on as changes of
 * that document. SetParam announces after the base class has handled the value; a part that has
 * joined no document announces nothing.
 */
#include "wx/wglib/guides/wgpart.h"

#include "common/errors/kterror.h"
#include "wx/wglib/guides/wguide.h"

void wgAnnounceChange(ktNodeObject& document) {
    if (error) return;
    // A guide renews its state first, so that listeners find it renewed.
    if (auto* guide = dynamic_cast<WGuide*>(&document)) guide->RenewState();
    RaisePropChanged(document.getEventNode());
}

void wgPart::JoinDocument(ktNodeObject& document) {
    document_ = &document;
    SetNameSpace(document.GetNameSpace());
}

void wgPart::JoinDocumentOf(wgPart& owner) {
    // The pointer is copied as it stands, so the owner must have joined its document before.
    document_ = owner.document_;
    SetNameSpace(owner.GetNameSpace());
}

void wgPart::SetParam(KTCommandElt& element, const char* value, const char* path) {
    KTObject::SetParam(element, value, path);
    AnnounceChange();
}

void wgPart::AnnounceChange() {
    if (document_) wgAnnounceChange(*document_);
}
