// The operations of KTObject that serve the command language are in common/commands/publishing.cpp.

#include "common/objects/ktobject.h"

#include "common/commands/ktcommandbase.h"
#include "common/containers/list.h"
#include "common/errors/kterror.h"
#include "common/files/sfhandler.h"
#include "common/objects/statefile.h"
#include "common/objects/treewalk.h"
#include "common/parameters/ktparameter.h"

// The root of the class tree: having no base it ends the climb of IsKindOf, and having no factory
// it cannot be created by name.
ktClassInfo KTObject::cinfo_KTObject("KTObject", nullptr, nullptr, nullptr);

KTObject& KTObject::operator=(const KTObject& other) {
    if (eventTop_) CodeError("KTObject::operator=", __FILE__, __LINE__);
    nameSpace = other.nameSpace;
    return *this;
}

// An object must not die while a walk has an event on its stack. The loop ends only because
// RemoveFromRefList takes the entry out of commandRefs_.
KTObject::~KTObject() {
    if (eventTop_) CodeError("~KTObject::KTObject", __FILE__, __LINE__);
    while (!commandRefs_.empty()) commandRefs_.back()->RemoveFromRefList(this);
}

// For a class that does not override this the result is a plain KTObject, which CloneOf detects by
// the failed cast.
std::unique_ptr<KTObject> KTObject::Clone() const {
    return std::make_unique<KTObject>(*this);
}

void KTObject::SetNameSpace(ktNameSpace* ns) {
    if (ns != kQueryNameSpace) nameSpace = ns == kNoNameSpace ? nullptr : ns;
}

// The state file

void KTObject::setSFHandle(SFHandler& handler, const char* name) {
    if (!name) return CodeError("KTObject::setSFHandle", __FILE__, __LINE__);
    sfHandler = &handler;
    sfHandle = name;
}

void KTObject::DeleteSFHandle() {
    sfHandler = nullptr;
    sfHandle.clear();
}

bool KTObject::LoadState() {
    return StateFile(*this).Load().has_value();
}

bool KTObject::SaveState() {
    // There is no checksum of inputs at this level, so the zero one is passed.
    return StateFile(*this).Save(CheckSum());
}

void KTObject::ResetTop() {
    OnReset();
    const StateFile file(*this);
    if (file.HasPath() && file.CheckVersion("KTObject::ResetTop")) file.Invalidate();
}

void KTObject::ResetAll(const char* text) {
    KTMessage message(text, KTMessage::kReset);
    RouteMessage(message, KTMessage::kChildrenFirst);
}

// Messages

void KTObject::sendMessage(KTMessage& message) {
    RouteMessage(message, KTMessage::kParentFirst);
}

void KTObject::sendMessage(const char* text, int code, void* data1, void* data2) {
    KTMessage message(text, code, data1, data2);
    sendMessage(message);
}

void KTObject::RouteMessage(KTMessage& message, int defaultSearchMode) {
    const int searchMode = SearchModeIn(message.text, defaultSearchMode);
    if (error) return;
    message.sender = this;
    // The receiver list is handed down as a bare pointer, so it has to stay alive until the whole
    // recursive walk has returned.
    sendMessage1(searchMode, ReceiversIn(message.text.c_str()).c_str(), message);
}

// Each object visited pushes an event from its own stack frame before it declares children,
// because DeclareChild takes the mode, receivers and message from the top event. With
// kThisObjectOnly neither call of OnDeclareChildren runs, so the walk goes no deeper.
void KTObject::sendMessage1(int searchMode, const char* receivers, KTMessage& message) {
    sendMessageEvent event(message, receivers, searchMode);
    const bool isKnownMode = searchMode >= KTMessage::kParentFirst && searchMode <= KTMessage::kThisObjectOnly;
    // A tree that leads back to an object still in this walk ends here as an error instead of
    // recursing without end. Nothing was pushed, so nothing is popped.
    if (!isKnownMode || !appendEvent(&event)) return CodeError("KTObject::sendMessage1", __FILE__, __LINE__);

    if (searchMode == KTMessage::kChildrenFirst) OnDeclareChildren();
    // An object that is no receiver is only passed over; its children still get the message.
    if (IsReceiver(*this, receivers)) OnMessage(message);
    if (searchMode == KTMessage::kParentFirst) OnDeclareChildren();
    eraseTopEvent();
}

void KTObject::DeclareChild(KTObject& child) {
    // The kind must be tested before the cast, since checksum walks declare children too.
    if (!eventTop_ || eventTop_->kind != KTObjectEvent::kMessage) return;
    const auto& event = static_cast<sendMessageEvent&>(*eventTop_);
    child.sendMessage1(event.searchMode, event.receivers, event.message);
}

void KTObject::OnMessage(KTMessage& message) {
    switch (message.code) {
        case KTMessage::kCallFunction: reinterpret_cast<KTMessage::Visitor>(message.data1)(message, this); break;
        case KTMessage::kCollectObjects: {
            auto& objects = *static_cast<List<KTObject*>*>(message.data1);
            // An object declared by two parents is visited twice.
            if (IndexInList(objects, this) < 0) objects.append(this);
            break;
        }
        case KTMessage::kReset: ResetTop(); break;
        // Codes such as kAskOutOfDate (3) have no effect here; Updatable overrides OnMessage.
        default: break;
    }
}

// The event stack

bool KTObject::appendEvent(KTObjectEvent* event) {
    for (const KTObjectEvent* passing = eventTop_; passing; passing = passing->next) {
        if (passing->IsSameEvent(*event)) return false;
    }
    // The event is linked in, not copied, so it must outlive its time on the stack and be popped
    // in reverse order.
    event->next = eventTop_;
    eventTop_ = event;
    return true;
}

void KTObject::eraseTopEvent() {
    if (!eventTop_) {
        error.set("%s::eraseTopEvent 0", getClassName());
        return CodeError("KTObject::eraseTopEvent", __FILE__, __LINE__);
    }
    eventTop_ = eventTop_->next;
}
