#include "wx/tdtw/instruments/instrumentlist.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "wx/tdtw/instruments/junctioninstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"

namespace {

constexpr TBlockSig kBlock{"instrument_list", 1, 2};

template <class Kind>
bool HoldsOnly(const InstrumentList& list) {
    return std::ranges::all_of(list, [](const auto& each) { return dynamic_cast<const Kind*>(each.get()) != nullptr; });
}

bool CheckPosition(int position, int last) {
    if (position >= 1 && position <= last) return true;
    error.set("Index of instrument out of bounds!");
    return false;
}

}  // namespace

void InstrumentList::SetOwner(KTObject& owner, const KTString& name) {
    owner_ = &owner;
    ownerName_ = &name;
    for (const auto& instrument : instruments_) instrument->SetOwner(owner, name);
}

InstrumentList& InstrumentList::CopyFrom(const InstrumentList& other) {
    if (this == &other) return *this;
    DeleteAll();
    // A clone gets the expressions once it has its owner.
    for (const auto& instrument : other) InsertInstrument(CloneOf(*instrument)).CopyFrom(*instrument);
    return *this;
}

bool InstrumentList::EqualsTo(const KTObject& other) const {
    const auto* list = dynamic_cast<const InstrumentList*>(&other);
    return list && std::ranges::equal(*this, *list, [](auto& a, auto& b) { return a->EqualsTo(*b); });
}

Instrument* InstrumentList::operator[](int position) const {
    return position >= 1 && position <= size() ? instruments_[position - 1].get() : nullptr;
}

int InstrumentList::GetIndex(const Instrument* instrument) const {
    const auto found = std::ranges::find(instruments_, instrument, &std::unique_ptr<Instrument>::get);
    return found == end() ? 0 : static_cast<int>(found - begin()) + 1;
}

Instrument& InstrumentList::InsertInstrument(std::unique_ptr<Instrument> instrument, int position) {
    if (position < 1 || position > size()) position = size() + 1;
    if (owner_) instrument->SetOwner(*owner_, *ownerName_);
    return **instruments_.insert(instruments_.begin() + (position - 1), std::move(instrument));
}

void InstrumentList::DeleteInstrument(int position) {
    if (position < 1 || position > size()) return;
    // It dies last: its calculator tells others of the loss, who may look at this list.
    const std::unique_ptr<Instrument> instrument = std::move(instruments_[position - 1]);
    instruments_.erase(instruments_.begin() + (position - 1));
}

void InstrumentList::DeleteAll() {
    while (size() > 0) DeleteInstrument(size());
}

bool InstrumentList::SuitsMonitor() const {
    return HoldsOnly<PortInstrument>(*this);
}

bool InstrumentList::SuitsSection() const {
    return HoldsOnly<JuncInstrument>(*this);
}

void InstrumentList::WriteBlock(TextBlock& block) const {
    block.StartWrite(kBlock);
    for (const auto& instrument : instruments_) block.Append(instrument->WriteLine() + "\n");
    block.EndWrite();
}

bool InstrumentList::ReadBlock(TextBlock& block) {
    if (!block.CheckStartReadUpTo(kBlock)) return false;
    DeleteAll();
    const bool versioned = block.VersionAtLeast(1, 2);
    while (!block.EOB()) {
        const char* line = block.gets();
        std::unique_ptr<Instrument> instrument = CreateInstrumentByName(line);
        if (!instrument) return false;
        instrument->ReadLine(line, versioned);
        InsertInstrument(std::move(instrument));
    }
    block.EndRead();
    return true;
}

void InstrumentList::OnPublish() {
    KTObject::OnPublish();
    publishedCount_ = size();
    PublishVar("ninst", publishedCount_, "number of instruments", kReadOnly);
    PublishList("list", instruments_, "instruments list", kWritable,
                "insert=(junctionN=JuncNInstrument|junctionG=JuncGInstrument|junctionT=JuncTInstrument|"
                "junctionI=JuncIInstrument|junctionJ=JuncJInstrument|junctionV=JuncVInstrument|"
                "facetP=FacetPInstrument|facetL=FacetLInstrument|smsr=SMSRInstrument|"
                "quantumEffic=QuantumEfficInstrument)",
                "delete");
    PublishFunction("insert", &InstrumentList::InsertCommand,
                    "(type,posn1): insert instrument\n"
                    "type(section): junctionN, junctionG, junctionT, junctionI, junctionV\n"
                    "type(monitor): facetP, facetL, smsr, quantumEffic");
    PublishFunction("delete", &InstrumentList::DeleteCommand, "(posn1): delete instrument");
}

Instrument* InstrumentList::InsertCommand(KTCommandArgList& args) {
    if (!ktCheckCount(args, 2)) return nullptr;
    std::unique_ptr<Instrument> created = CreateInstrumentByName(args[1]);
    if (!created) {
        error.set("Incorrect instrument type!");
        return nullptr;
    }
    const int position = args[2];
    if (error || !CheckPosition(position, size() + 1)) return nullptr;

    Instrument& instrument = InsertInstrument(std::move(created), position);
    RaiseEvent(VQEVT_INSTRUMENT_INSERTED);
    if (!error) return &instrument;
    DeleteInstrument(position);
    return nullptr;
}

void InstrumentList::DeleteCommand(KTCommandArgList& args) {
    if (!ktCheckCount(args, 1)) return;
    const int position = args[1];
    if (!error && CheckPosition(position, size())) DeleteInstrument(position);
    AnnounceChangeTo(owner_);
}
