#include "common/objects/ktchecksum.h"

#include <xxhash.h>

#include <bit>
#include <new>

#include "common/errors/kterror.h"
#include "common/objects/statefile.h"
#include "common/objects/treewalk.h"
#include "common/process/ktprocess.h"
#include "common/text/ktstring.h"

namespace {

static_assert(std::endian::native == std::endian::little, "values are hashed as they lie in memory");

getCheckSumEvent* AsCheckSumWalk(KTObjectEvent* event) {
    return event && event->kind != KTObjectEvent::kMessage ? static_cast<getCheckSumEvent*>(event) : nullptr;
}

}  // namespace

// CheckSum

void CheckSum::Mix(const void* bytes, std::size_t size) {
    const std::array both{words_, std::bit_cast<Words>(XXH3_128bits(bytes, size))};
    words_ = std::bit_cast<Words>(XXH3_128bits(both.data(), sizeof both));
}

void CheckSum::Append(int value) {
    Mix(&value, sizeof value);
}

void CheckSum::Append(long value) {
    Mix(&value, sizeof value);
}

void CheckSum::Append(double value) {
    Mix(&value, sizeof value);
}

void CheckSum::Append(const std::complex<double>& value) {
    Mix(&value, sizeof value);
}

void CheckSum::Append(const char* text) {
    const TextView characters(text);
    Mix(characters.data(), characters.size());
}

void CheckSum::Append(const CheckSum& other) {
    Mix(other.words_.data(), sizeof other.words_);
}

void CheckSum::WriteString(char* buf, int bufLen) const {
    constexpr int kDigits = 8;
    if (bufLen > 0) buf[0] = '\0';
    for (int i = 0; i < std::ssize(words_) && (i + 1) * kDigits < bufLen; ++i)
        std::snprintf(buf + i * kDigits, kDigits + 1, "%08X", words_[i]);
}

// Checkable

KT_IMPLEMENT_CLASS(Checkable, KTObject)

CheckSum Checkable::getCurrCheckSum() {
    return Walk(getCheckSumEvent(), "getCurrCheckSum");
}

CheckSum Checkable::getUpdatedCheckSum(const char* text) {
    if (!text && !evalCsum.IsZero()) return evalCsum;
    return getUpdatedCheckSum1(this, ReceiversIn(text).c_str());
}

CheckSum Checkable::getUpdatedCheckSum1(KTObject* root, const char* receivers) {
    return Walk(getCheckSumEvent(root, receivers), "getUpdatedCheckSum");
}

CheckSum Checkable::Walk(getCheckSumEvent walk, const char* operation) {
    setFPUcontrol();
    if (!appendEvent(&walk)) {
        error.set("%s::%s. Recursive structure!", getClassName(), operation);
        CodeError(operation, __FILE__, __LINE__);
        return {};
    }
    OnDeclareChildren();
    eraseTopEvent();
    return walk.sum;
}

bool Checkable::IsOutOfDate() {
    // Asked with a clean record, since a message that is not sent would answer "up to date".
    const ErrorSetAside earlierError;
    bool outOfDate = false;
    sendMessage("", KTMessage::kAskOutOfDate, &outOfDate);
    return outOfDate;
}

CheckSum* Checkable::getEvtCsum() {
    getCheckSumEvent* walk = AsCheckSumWalk(getTopEvent());
    return walk ? &walk->sum : nullptr;
}

void Checkable::DeclareChild(Checkable& child) {
    getCheckSumEvent* walk = AsCheckSumWalk(getTopEvent());
    if (!walk) return KTObject::DeclareChild(child);
    const bool updates = walk->kind == KTObjectEvent::kUpdatedCheckSum;
    walk->sum.Append(updates ? child.getUpdatedCheckSum1(walk->root, walk->receivers) : child.getCurrCheckSum());
}

void Checkable::DeclareChild(Updatable& child) {
    getCheckSumEvent* walk = AsCheckSumWalk(getTopEvent());
    if (!walk || walk->kind != KTObjectEvent::kUpdatedCheckSum) return DeclareChild(static_cast<Checkable&>(child));
    walk->sum.Append(child.Update1(walk->root, walk->receivers));
}

// Updatable

KT_IMPLEMENT_CLASS(Updatable, Checkable)

CheckSum Updatable::Update(const char* text) {
    return Update1(this, ReceiversIn(text).c_str());
}

CheckSum Updatable::Update1(KTObject* root, const char* receivers) {
    const KTMessage::Code outcome = BringUpToDate(root, receivers);
    if (updateCallback) {
        KTMessage message("", outcome, nullptr, updateCallbackData);
        message.sender = root;
        updateCallback(message, this);
    }
    return outcome == KTMessage::kUpdateFailed || outcome == KTMessage::kNotAReceiver ? CheckSum() : sum;
}

KTMessage::Code Updatable::BringUpToDate(KTObject* root, const char* receivers) {
    const StateFile file(*this);
    if (file.HasPath()) file.CheckVersion("Updatable::Update");
    if (error.code == kErrorInternal) {
        sum = {};
        return KTMessage::kUpdateFailed;
    }
    if (!IsReceiver(*this, receivers)) {
        getUpdatedCheckSum1(root, receivers);
        return KTMessage::kNotAReceiver;
    }

    const CheckSum inputs = getUpdatedCheckSum1(root, nullptr);
    if (error) return KTMessage::kUpdateFailed;
    if (!sum.IsZero() && sum == inputs) return KTMessage::kUpToDate;

    if (file.HasPath() && LoadResults(file, inputs)) return KTMessage::kLoaded;
    if (!Evaluate(inputs)) return KTMessage::kUpdateFailed;
    if (file.HasPath()) file.Write(sum);
    return KTMessage::kRecomputed;
}

bool Updatable::LoadResults(const StateFile& file, const CheckSum& inputs) {
    const bool loaded = file.Load(inputs) && !error;
    if (loaded) sum = inputs;
    if (error && error.code != kErrorUserAbort) lprintf("***WARNING***: %s\n", error.chars(true));
    return loaded;
}

bool Updatable::Evaluate(const CheckSum& inputs) {
    evalCsum = inputs;
    try {
        OnEvaluate();
    } catch (const std::bad_alloc&) {
        error.set("Out of memory\n");
    }
    evalCsum = {};
    stateModified = true;
    sum = error ? CheckSum() : inputs;
    return !error;
}

bool Updatable::LoadState() {
    const std::optional<CheckSum> stored = error ? std::nullopt : StateFile(*this).Load();
    sum = stored.value_or(CheckSum());
    return stored.has_value();
}

bool Updatable::SaveState() {
    return StateFile(*this).Save(sum);
}

void Updatable::ResetTop() {
    sum = {};
    KTObject::ResetTop();
}

void Updatable::OnMessage(KTMessage& message) {
    switch (message.code) {
        case KTMessage::kAskOutOfDate: {
            bool& outOfDate = *static_cast<bool*>(message.data1);
            outOfDate = outOfDate || sum.IsZero() || sum != getCurrCheckSum();
            break;
        }
        case KTMessage::kSetUpdateCallback:
            updateCallback = reinterpret_cast<Callback>(message.data1);
            updateCallbackData = message.data2;
            break;
        default: KTObject::OnMessage(message);
    }
}
