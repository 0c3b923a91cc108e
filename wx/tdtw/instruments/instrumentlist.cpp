#include "wx/tdtw/instruments/instrumentlist.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "wx/tdtw/instruments/instrumentkinds.h"

namespace {

using enum InstrumentKind::Home;

constexpr TBlockSig kBlock{"instrument_list", 1, 2};
/// Only where there are formulas, which older programs would drop.
constexpr TBlockSig kBlockWithFormulas{"instrument_list", 1, 3};

bool HoldsOnly(InstrumentKind::Home home, const InstrumentList& list) {
    return std::ranges::all_of(list, [home](const auto& each) { return each->GetKind().home == home; });
}

KTString Listed(InstrumentKind::Home home, const char* separator, auto describe) {
    KTString list;
    for (const InstrumentKind* kind : GetInstrumentKinds(home))
        list += (list.Empty() ? "" : separator) + describe(*kind);
    return list;
}

/// How a statement may insert into the list: "insert=(junctionN=JuncNInstrument|...)".
KTString InsertRule() {
    const auto rule = [](const InstrumentKind& kind) {
        return ktFormat("%s=%s", kind.keyword, kind.classInfo()->name);
    };
    return "insert=(" + Listed(kSection, "|", rule) + "|" + Listed(kMonitor, "|", rule) + ")";
}

KTString InsertHelp() {
    const auto keyword = [](const InstrumentKind& kind) { return KTString(kind.keyword); };
    return "(type,posn1): insert instrument\ntype(section): " + Listed(kSection, ", ", keyword) +
           "\ntype(monitor): " + Listed(kMonitor, ", ", keyword);
}

bool CheckPosition(int position, int last) {
    if (position >= 1 && position <= last) return true;
    error.set("Index of instrument out of bounds! %d is not from 1 to %d\n", position, last);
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
    // Only with an owner they take expressions over.
    for (const auto& instrument : other) InsertInstrument(instrument->GetKind().create()).CopyFrom(*instrument);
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
    return HoldsOnly(kMonitor, *this);
}

bool InstrumentList::SuitsSection() const {
    return HoldsOnly(kSection, *this);
}

void InstrumentList::WriteBlock(TextBlock& block) const {
    block.StartWrite(std::ranges::all_of(instruments_, &Instrument::IsExpressionFree) ? kBlock : kBlockWithFormulas);
    for (const auto& instrument : instruments_) block.Append(instrument->WriteLine() + "\n");
    block.EndWrite();
}

bool InstrumentList::ReadBlock(TextBlock& block) {
    if (!block.CheckStartReadUpTo(kBlockWithFormulas)) return false;
    DeleteAll();
    const bool versioned = block.VersionAtLeast(1, 2);
    while (!block.EOB()) {
        const char* line = block.gets();
        std::unique_ptr<Instrument> instrument = CreateInstrumentByName(line);
        if (!instrument || !InsertInstrument(std::move(instrument)).ReadLine(line, versioned)) return false;
    }
    block.EndRead();
    return true;
}

void InstrumentList::OnPublish() {
    KTObject::OnPublish();
    publishedCount_ = size();
    PublishVar("ninst", publishedCount_, "number of instruments", kReadOnly);
    static const KTString insertRule = InsertRule(), insertHelp = InsertHelp();
    PublishList("list", instruments_, "instruments list", kWritable, insertRule, "delete");
    PublishFunction("insert", &InstrumentList::InsertCommand, insertHelp);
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
