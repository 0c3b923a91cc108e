#include "wx/tdtw/signals/tdsignal.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/text/taketext.h"
#include "wx/tdtw/signals/instructions.h"
#include "wx/tdtw/signals/runrandom.h"
#include "wx/tdtw/signals/signalelements.h"

KT_IMPLEMENT_CLASS(TDsignal, KTObject)

namespace {

constexpr TBlockSig kBlock{"tdsignal", 1, 0};
/// Only where there are formulas, which older programs would drop or misread.
constexpr TBlockSig kBlockWithFormulas{"tdsignal", 1, 1};
constexpr const char* kSourceTypeNames[] = {"VSOURCE", "ISOURCE", "PSOURCE", "LSOURCE"};

struct ElementKind {
    SignalEltType type;
    const char* keyword;  ///< in statements; in records in any case
    int leastValues;      ///< behind it in a record
};

constexpr ElementKind kElementKinds[] = {
    {SignalEltType::ramp, "RAMP", 2}, {SignalEltType::sine, "SINE", 4},       {SignalEltType::nrz, "NRZ", 5},
    {SignalEltType::rz, "RZ", 5},     {SignalEltType::impulse, "IMPULSE", 4},
};

const ElementKind* FindKind(auto matches) {
    const auto found = std::ranges::find_if(kElementKinds, matches);
    return found == std::end(kElementKinds) ? nullptr : found;
}

const char* NameOfSourceType(int type) {
    return kSourceTypeNames[static_cast<unsigned>(type) % std::size(kSourceTypeNames)];
}

KTString ListedKinds(const char* separator, auto describe) {
    KTString list;
    for (const ElementKind& kind : kElementKinds) list += (list.Empty() ? "" : separator) + describe(kind);
    return list;
}

/// How a statement may insert into the list: "insert=(RAMP=TDramp|...)".
KTString InsertRule() {
    const auto rule = [](const ElementKind& kind) {
        return ktFormat("%s=%s", kind.keyword, TDsignalElt::Create(kind.type)->getClassName());
    };
    return "insert=(" + ListedKinds("|", rule) + ")";
}

KTString InsertHelp() {
    const auto keyword = [](const ElementKind& kind) { return KTString(kind.keyword); };
    return "(type,posn): insert element, type=" + ListedKinds(",", keyword);
}

bool CheckPosition(int position, int last) {
    if (position >= 1 && position <= last) return true;
    error.set("Index of signal element out of bounds! %d is not from 1 to %d\n", position, last);
    return false;
}

}  // namespace

TDsignal::TDsignal(SourceType type) : srctype(type) {}

TDsignal::TDsignal(const TDsignal& other) : TDsignal() {
    CopyFrom(other);
}

TDsignal::~TDsignal() = default;

TDsignal& TDsignal::CopyFrom(const TDsignal& other) {
    if (this == &other) return *this;
    ClearElements();
    srctype = other.srctype;
    trise.CopyFrom(GetNameSpace(), other.trise);
    for (const auto& element : other.elements_)
        InsertElement(TDsignalElt::Create(element->GetType())).CopySettings(*element);
    return *this;
}

std::unique_ptr<KTObject> TDsignal::Clone() const {
    return std::make_unique<TDsignal>(*this);
}

bool TDsignal::EqualsTo(const KTObject& other) const {
    const auto* signal = dynamic_cast<const TDsignal*>(&other);
    return signal && signal->srctype == srctype && signal->trise == trise &&
           std::ranges::equal(elements_, signal->elements_, [](auto& a, auto& b) { return a->EqualsTo(*b); });
}

// The elements

TDsignalElt* TDsignal::GetElement(int index) const {
    index = std::max(index, 1);
    return index <= GetNumElements() ? elements_[index - 1].get() : nullptr;
}

TDsignalElt& TDsignal::InsertElement(std::unique_ptr<TDsignalElt> element, int before) {
    if (before < 0 || before > GetNumElements()) before = GetNumElements();
    element->signal_ = this;
    return **elements_.insert(elements_.begin() + before, std::move(element));
}

bool TDsignal::DeleteElement(int index) {
    if (index < 1 || index > GetNumElements()) return false;
    elements_.erase(elements_.begin() + (index - 1));
    return true;
}

void TDsignal::ClearElements() {
    elements_.clear();
}

double TDsignal::GetTotalWidth() const {
    double width = 0;
    for (const auto& element : elements_) width += element->tw;
    return width;
}

// Running

void TDsignal::prepare(RunRandom& runRandom, double endOfRun) {
    player_ = {};
    if (elements_.empty()) return error.set("no signal elements (time profile) found for signal %s\n", OwnerText());
    if (!trise.CheckEvaluates("trise", OwnerText())) return;

    std::vector<SignalPiece> pieces;
    for (const auto& element : elements_) {
        std::optional<SignalPiece> piece = element->prepare(runRandom);
        if (!piece) {
            if (GetOwnerName()) error.set("   in the signal of \"%s\"\n", OwnerText());
            return;
        }
        pieces.push_back(std::move(*piece));
    }
    player_ = SignalPlayer(std::move(pieces), trise, endOfRun);
}

std::vector<double*> TDsignal::GetCarriedValues() {
    if (double* output = player_.GetFilterOutput()) return {output};
    return {};
}

KTString TDsignal::GetCarriedName() const {
    return NameOfSourceType(srctype);
}

/// Only bit patterns depend on the run; any other signal can prepare itself.
double TDsignal::ValueWithoutPreparation(double t) {
    for (const auto& element : elements_) {
        if (!element->IsKindOf(TDnrz::getStaticClassInfo())) continue;
        error.set("%s - no call to prepare()!", element->getClassName());
        return 0;
    }
    RunRandom unused;
    prepare(unused);
    return player_.IsEmpty() ? 0 : player_.ValueAt(t);
}

// The record

void TDsignal::Write(TextBlock& block) const {
    const bool isPlain = trise.IsValue() && std::ranges::all_of(elements_, &TDsignalElt::IsExpressionFree);
    block.StartWrite(isPlain ? kBlock : kBlockWithFormulas);
    block.Append(
        ktFormat("%s %s // srcType Trise[ns]\n", NameOfSourceType(srctype), NumbersText("%.5g", {trise}).Chars()));
    for (const auto& element : elements_) block.Append(element->WriteLine() + "\n");
    block.EndWrite();
}

bool TDsignal::Read(TextBlock& block) {
    ClearElements();
    const TBlockSig& expected = block.IsVersion(kBlock) ? kBlock : kBlockWithFormulas;
    block.StartRead(expected);
    if (!block.IsType(expected) || !block.IsVersion(expected) || block.EOB()) return false;

    KTString type;
    if (TakeValues(GetNameSpace(), block.gets(), type, trise) < 2) return false;
    const auto known =
        std::ranges::find_if(kSourceTypeNames, [&](auto name) { return EqualsIgnoringCase(name, type); });
    bool clean = known != std::end(kSourceTypeNames);
    if (clean)
        srctype = static_cast<int>(known - std::begin(kSourceTypeNames));
    else
        ReportBadInstruction("Expected VSOURCE or ISOURCE etc", block.getLastLine());

    if (!ReadElements(block, clean)) return false;
    block.EndRead();
    return clean;
}

/// A short line or an unknown one is reported and skipped, and clears `clean`; words in place of numbers end the
/// reading.
bool TDsignal::ReadElements(TextBlock& block, bool& clean) {
    while (!block.EOB()) {
        const Instruction line = SplitInstruction(block.gets());
        const ElementKind* kind =
            FindKind([&](const ElementKind& each) { return EqualsIgnoringCase(line.keyword, each.keyword); });
        if (!kind) {
            if (FindTDKeyword(line.keyword) != TDKeyword::none || line.keyword.Empty()) continue;
            ReportBadInstruction("unrecognised signal element", block.getLastLine());
            clean = false;
            continue;
        }
        if (CountInstructionWords(line.arguments) < kind->leastValues || HasDecimalComma(line.arguments)) {
            ReportBadInstruction("bad syntax", block.getLastLine());
            clean = false;
            continue;
        }
        if (!InsertElement(TDsignalElt::Create(kind->type)).ReadArguments(line.arguments)) return false;
    }
    return true;
}

// Commands

void TDsignal::OnPublish() {
    RunMember::OnPublish();
    publishedCount_ = GetNumElements();
    // Only the signal of an electric drive has a choice.
    const double type = srctype;
    const ktLimits types = srctype <= kCurrentSource ? ktLimits{kVoltageSource, kCurrentSource} : ktLimits{type, type};
    ktPublishInRange(*this, "srctype", srctype, types, "[] 0=V-Source, 1=I-Source etc");
    PublishVar("trise", trise, "[ns] signal rise time");
    PublishVar("nelt", publishedCount_, "[-] number of sig elements");
    static const KTString insertRule = InsertRule(), insertHelp = InsertHelp();
    PublishList("sigeltlist", elements_, "signal elements list; starts over when the run is longer", kWritable,
                insertRule, "delete");
    const auto getElement = [this](int index) {
        return CheckPosition(std::max(index, 1), GetNumElements()) ? GetElement(index) : nullptr;
    };
    PublishFunction("getelement", getElement, "(indx): get the current element");
    // Old scripts call it; a signal has no current element.
    PublishFunction(
        "setcurrelt", [](int) {}, "(indx): set the curElt");
    PublishFunction("insert", &TDsignal::InsertCommand, insertHelp);
    PublishFunction("delete", &TDsignal::DeleteCommand, "(posn): delete element");
}

TDsignalElt* TDsignal::InsertCommand(KTCommandArgList& args) {
    if (!ktCheckCount(args, 2)) return nullptr;
    const int position = args[2];
    if (error || !CheckPosition(position, GetNumElements() + 1)) return nullptr;
    const ElementKind* kind = FindKind([&](const ElementKind& each) { return args[1].Text() == each.keyword; });
    if (!kind) {
        error.set("Incorrect signal element type! insert%s\n", InsertHelp().Chars());
        return nullptr;
    }
    TDsignalElt& element = InsertElement(TDsignalElt::Create(kind->type), position - 1);
    AnnounceChangeTo(GetOwner());
    return &element;
}

void TDsignal::DeleteCommand(KTCommandArgList& args) {
    if (!ktCheckCount(args, 1)) return;
    const int position = args[1];
    if (!error && CheckPosition(position, GetNumElements())) DeleteElement(position);
    AnnounceChangeTo(GetOwner());
}
