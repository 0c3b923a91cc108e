/*
 * Fills in the objects that the command tests work on. A Ridge writes itself to a text block and
 * reads itself back, a Chip publishes many kinds of member and owns the ridges added by command,
 * and a Console collects what its statements print. Execute calls OnParseCommand, which appends to
 * printed_ and phases, and Run hands the collected text out.
 */
#include "sample.h"

#include "support/errors.h"

namespace {
constexpr TBlockSig kRidgeSig{"Ridge", 1, 0};
}

KT_IMPLEMENT_CLASS(Ridge, KTObject)
KT_IMPLEMENT_CLASS(Chip, KTObject)

void Ridge::Write(TextBlock& block) const {
    block.StartWrite(kRidgeSig, label);
    block.writeline("%s", width.Write().Chars());
    block.EndWrite();
}

void Ridge::Read(TextBlock& block) {
    block.StartRead(kRidgeSig);
    // Write passes the label as the block's name, so it is recovered from there and only the width
    // has a line of its own.
    label = block.getName();
    KTString line = block.gets();
    width.Read(GetNameSpace(), line);
    block.EndRead();
}

void Ridge::OnPublish() {
    KTObject::OnPublish();
    PublishVar("width", width, "width [um]");
    PublishVar("label", label, "");
    PublishVar("coating", *coating, "the top layer");
    PublishFunction(
        "getcoating", [this] { return coating.get(); }, "(): the top layer");
}

Chip::Chip() {
    SetNameSpace(&variables);
    // Rows run from 1 to 2 and columns from 0 to 1, so this is the last cell.
    grid[2][1] = 21;
}

void Chip::SetParam(KTCommandElt& element, const char* value, const char* path) {
    lastAssignment = KTString(path) + "<-" + value;
    KTObject::SetParam(element, value, path);
}

// Returns a pointer that ridges still owns. If nothing is created or the object is no Ridge, the
// result is null and the unique_ptr destroys the object.
Ridge* Chip::Add(const char* className) {
    std::unique_ptr<KTObject> object = ktCreateDynamicObject(className);
    if (!dynamic_cast<Ridge*>(object.get())) return nullptr;
    object->SetNameSpace(&variables);
    return ridges.emplace_back(static_cast<Ridge*>(object.release())).get();
}

void Chip::OnPublish() {
    KTObject::OnPublish();
    PublishVar("count", count, "count of items");
    PublishVar("length", length, "length [um]");
    PublishVar("fixed", length, "length [um]", kReadOnly);
    PublishVar("code", code, sizeof code, "a short code");
    PublishList("gains", gains, "");
    PublishObj("orders", PublishContainerArray1d(orders), "");
    PublishObj("grid", PublishContainerArray2d(grid), "");
    PublishList("ridges", ridges, "the ridges", kWritable, "add", "clear");
    PublishList("frozen", ridges, "the ridges", kReadOnly);
    PublishVar("self", *this, "", kWritable, &count);
    PublishVar("", substrate, "");
    PublishVar("width", count, "hidden by the substrate's");
    PublishFunction("add", &Chip::Add, "(class): adds a ridge");
    // An omitted factor counts as 2: scale(3) gives 6 and scale(3,4) gives 12.
    PublishFunction("scale", &Chip::Scale, "(x[,factor]): multiplies");
    // clang-format off
    PublishFunction("clear", [this] { ridges.clear(); }, "(): removes the ridges");
    PublishFunction("make", [] { return std::make_unique<Ridge>(); }, "(): a new ridge");
    PublishFunction("pair", [](int first) { return std::vector{first, first + 1}; }, "(n): n and n+1");
    PublishFunction("echo", [](const KTString& text) { return text; }, "(text): the text");
    PublishFunction("nargs", [](KTCommandArgList& call) { return call.nargs(); }, "(...): counts");
    PublishFunction("invert", [](double x) { return 1 / x; }, "(x): 1/x");
    // clang-format on
}

bool Console::OnParseCommand(const char* statement, const char* output, int phase) {
    phases += std::to_string(phase) + "<" + statement + ">";
    printed_ += output;
    if (!error) return true;
    printed_ += "!" + TakeError();
    return false;
}

std::string Console::Run(const std::string& text) {
    phases.clear();
    Execute(text.c_str());
    // Empties printed_ while returning it, so the next Run starts afresh.
    return std::exchange(printed_, "");
}
