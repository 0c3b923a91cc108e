#pragma once

// A result that is expensive to compute is recomputed only when the checksum of its inputs has changed:
//
//     void Solver::OnDeclareChildren() {
//         if (CheckSum* sum = getEvtCsum()) {  // null while a message passes
//             sum->Append(wavelength);
//             sum->Append(modeCount);
//         }
//         DeclareChild(guide);
//     }
//     void Solver::OnEvaluate() { ... }        // run by Update() when needed
//
// Checksums are stored in files, so the order of the values and children is part of the file format.

#include <array>
#include <complex>
#include <cstdint>
#include <span>

#include "common/objects/ktobject.h"

class StateFile;
class Updatable;
class getCheckSumEvent;

/// A 128-bit digest of a sequence of values. All zero stands for "no checksum".
class CheckSum {
public:
    /// The least significant word first.
    using Words = std::array<std::uint32_t, 4>;

    CheckSum() = default;
    explicit CheckSum(const Words& words) : words_(words) {}

    bool operator==(const CheckSum&) const = default;
    bool IsZero() const { return words_ == Words{}; }
    const Words& GetWords() const { return words_; }

    void Append(bool value) { Append(static_cast<int>(value)); }
    void Append(int value);
    void Append(long value);
    void Append(double value);
    void Append(const std::complex<double>& value);
    /// Null counts as the empty text.
    void Append(const char* text);
    void Append(const CheckSum& other);
    /// An address differs from run to run, and would silently be taken for a bool.
    void Append(const void*) = delete;

    /// Eight hexadecimal digits for each word that fits; 33 bytes take all four.
    void WriteString(char* buf, int bufLen) const;

private:
    void Mix(const void* bytes, std::size_t size);

    Words words_{};
};

/// An object with a checksum over the values it appends and the children it declares in OnDeclareChildren.
class Checkable : public KTObject {
    KT_DECLARE_CLASS(Checkable)
public:
    Checkable() = default;
    /// A copy is not being evaluated, so it does not take evalCsum.
    Checkable(const Checkable& other) : KTObject(other) {}
    Checkable& operator=(const Checkable& other) {
        KTObject::operator=(other);
        return *this;
    }

    /// The checksum of the tree as it is; nothing is recomputed.
    CheckSum getCurrCheckSum();
    /// The checksum after updating the descendants that "RECEIVERS:" in the text names (see KTMessage; all by default).
    CheckSum getUpdatedCheckSum(const char* text = nullptr);
    /// Whether any Updatable of the tree, this object included, needs an update.
    bool IsOutOfDate();

protected:
    /// For OnDeclareChildren: the sum to append to, or null when the children are asked for to pass a message on.
    CheckSum* getEvtCsum();

    using KTObject::DeclareChild;
    void DeclareChild(Checkable& child);
    void DeclareChild(Updatable& child);

    /// The checksum of the inputs while OnEvaluate runs, otherwise zero.
    CheckSum evalCsum;

private:
    friend class Updatable;

    CheckSum getUpdatedCheckSum1(KTObject* root, const char* receivers);
    CheckSum Walk(getCheckSumEvent walk, const char* operation);
};

/// An object that recomputes its results, or loads them from its state file, when its inputs have changed.
class Updatable : public Checkable {
    KT_DECLARE_CLASS(Updatable)
public:
    /// Told the outcome of every update, as the message's code (KTMessage::kUpToDate and those after it).
    using Callback = void (*)(KTMessage&, Updatable*);

    /// Brings the receivers in the tree (see KTMessage; all by default) up to date, children first.
    /// Returns the new checksum; zero on failure, which is left in `error`, and when this object is no receiver.
    CheckSum Update(const char* text = nullptr);

    const CheckSum& GetCheckSum() const { return sum; }
    void SetCheckSum(const CheckSum& newSum) { sum = newSum; }

    bool LoadState() override;
    bool SaveState() override;
    void ResetTop() override;

protected:
    void OnMessage(KTMessage& message) override;
    /// Computes the results; reports failure in `error`.
    virtual void OnEvaluate() {}

    /// The checksum of the inputs from which the present results were computed; zero when there are none.
    CheckSum sum;
    Callback updateCallback = nullptr;
    void* updateCallbackData = nullptr;

private:
    friend class Checkable;

    CheckSum Update1(KTObject* root, const char* receivers);
    KTMessage::Code BringUpToDate(KTObject* root, const char* receivers);
    bool LoadResults(const StateFile& file, const CheckSum& inputs);
    bool Evaluate(const CheckSum& inputs);
};
