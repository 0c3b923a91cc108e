#pragma once

#include <memory>
#include <vector>

#include "common/objects/ktevents.h"
#include "wx/tdtw/calculator/tdevents.h"
#include "wx/tdtw/instruments/instrument.h"

class KTCommandArgList;
class TextBlock;

/// The instruments of one section or monitor. After its command "insert" it raises VQEVT_INSTRUMENT_INSERTED, and takes
/// the instrument out again when a listener has set `error`.
class InstrumentList : public KTObject, public ktEventSource {
public:
    InstrumentList() = default;
    InstrumentList(const InstrumentList&) = delete;
    InstrumentList& operator=(const InstrumentList&) = delete;

    /// The owner of all instruments that the list holds, now and later.
    void SetOwner(KTObject& owner, const KTString& name);
    /// The owner stays.
    InstrumentList& CopyFrom(const InstrumentList& other);
    bool EqualsTo(const KTObject& other) const override;
    bool ReadBlock(TextBlock& block);
    void WriteBlock(TextBlock& block) const;

    int size() const { return static_cast<int>(instruments_.size()); }
    /// Counted from 1; null outside the list.
    Instrument* operator[](int position) const;
    /// From 1; 0 when it is not in the list.
    int GetIndex(const Instrument* instrument) const;
    auto begin() const { return instruments_.begin(); }
    auto end() const { return instruments_.end(); }

    /// At a position outside the list it is appended.
    Instrument& InsertInstrument(std::unique_ptr<Instrument> instrument, int position = 0);
    void DeleteInstrument(int position);
    void DeleteAll();

    /// Whether all its instruments watch a port, or all a junction.
    bool SuitsMonitor() const;
    bool SuitsSection() const;

protected:
    void OnPublish() override;

private:
    Instrument* InsertCommand(KTCommandArgList& args);
    void DeleteCommand(KTCommandArgList& args);

    std::vector<std::unique_ptr<Instrument>> instruments_;
    KTObject* owner_ = nullptr;
    const KTString* ownerName_ = nullptr;
    int publishedCount_ = 0;
};
