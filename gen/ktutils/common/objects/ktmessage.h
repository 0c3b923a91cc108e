#pragma once

#include <string>

class KTObject;

/// A message routed through a tree of objects by KTObject::sendMessage.
///
/// Its text may hold two settings, each ended by ";":
///   "SEARCHMODE:n"    the order of delivery, a SearchMode;
///   "RECEIVERS:list"  comma-separated class names, of which the first that fits an object decides: "Name" takes in
///                     that kind, "-Name" leaves it out, "MAINTYPE(Name)" fits that very class only, and "*" takes
///                     in all that no other item fits.
class KTMessage {
public:
    enum Code : int {
        kCallFunction = 1,       ///< data1 is a Visitor, called for every receiver
        kCollectObjects = 2,     ///< data1 is a List<KTObject*>*, to which every receiver is added once
        kReset = 4,              ///< every receiver runs ResetTop
        kAskOutOfDate = 3,       ///< data1 is a bool*, set by every Updatable that is out of date
        kSetUpdateCallback = 5,  ///< data1 is an Updatable::Callback, data2 its datum

        // What an update tells its callback.
        kUpToDate = 6,
        kRecomputed = 7,
        kLoaded = 8,
        kNotAReceiver = 9,
        kUpdateFailed = 10,
    };
    enum SearchMode : int { kParentFirst = 1, kChildrenFirst = 2, kThisObjectOnly = 3 };
    using Visitor = void (*)(KTMessage&, KTObject*);

    KTMessage() = default;
    /// A null text counts as empty.
    KTMessage(const char* text, int code, void* data1 = nullptr, void* data2 = nullptr) {
        Init(text, code, data1, data2);
    }
    virtual ~KTMessage() = default;

    void Init(const char* newText, int newCode, void* newData1, void* newData2) {
        sender = nullptr;
        text = newText ? newText : "";
        code = newCode;
        data1 = newData1;
        data2 = newData2;
    }

    KTObject* sender = nullptr;
    std::string text;
    int code = 0;
    void* data1 = nullptr;
    void* data2 = nullptr;
};
