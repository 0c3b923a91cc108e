/*
 * Implements parameter sets around one table, values_, that pairs a name with the address of a
 * member, a description and a range or choice. Declarations fill the table, and publishing,
 * copying, comparing, writing and reading then walk it or look names up in it, so a declared
 * member needs no code of its own for these. The name lists given to the record methods set the
 * order of values on a line, so writer and reader must use the same list. Sub-objects are
 * published here, but the other operations skip them.
 */
#include "structure/fdtd/ktparameterset.h"

#include <algorithm>
#include <ranges>

#include "common/commands/statement.h"
#include "common/commands/valuelimits.h"
#include "common/numbers/ktnumeric.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/diffscript.h"

namespace {

// Also stands for "not specified": HandTemperatureToDevice cannot tell a chosen 25 from an
// untouched one.
constexpr double kDefaultTemperature = 25;

// The words are views into names, so its text must outlive them. Repeated spaces give empty
// pieces, which are dropped.
std::vector<std::string_view> Words(std::string_view names) {
    std::vector<std::string_view> words;
    for (const auto word : std::views::split(names, ' '))
        if (!word.empty()) words.emplace_back(word.begin(), word.end());
    return words;
}

/// Calls `action` with what was declared, unless that is a sub-object.
void WithValue(const ktParameterSet::Value& declared, auto action) {
    // The test is made at compile time, so an action need not compile for KTObject; a sub-object
    // is passed over without notice.
    const auto visitor = [&]<class T>(T* value) {
        if constexpr (!std::same_as<T, KTObject>) action(*value);
    };
    std::visit(visitor, declared.address);
}

template <class T>
constexpr bool kHasRange = std::same_as<T, ktParameter<int>> || std::same_as<T, ktParameter<double>>;

bool AreNearlyEqual(const auto& a, const auto& b) {
    return a == b;
}
// Preferred over the template above for this type. The tolerance applies only when both sides are
// plain values; otherwise they must compare equal.
bool AreNearlyEqual(const ktParameter<double>& a, const ktParameter<double>& b) {
    return a == b || (a.IsValue() && b.IsValue() && DoublesAreEqual(a, b));
}

}  // namespace

// The address must point into this very object. Declarations have to come in the same order in all
// objects of a class, because CopyFrom pairs them by position.
void ktParameterSet::Declare(KTString name, Address value, KTString description, ktLimits range) {
    values_.push_back({std::move(name), value, std::move(description), range});
}

void ktParameterSet::DeclareChoice(KTString name, int* code, ktChoice choice, KTString description) {
    values_.push_back({std::move(name), code, std::move(description), {}, choice});
}

// An undeclared name is treated as a programming error and ends the program, so callers need no
// check. The reference points into values_, and a later declaration may invalidate it.
const ktParameterSet::Value& ktParameterSet::GetDeclared(std::string_view name) const {
    const auto found = std::ranges::find(values_, name, [](const Value& value) { return value.name.View(); });
    if (found == values_.end())
        exitfn(EXIT_FAILURE, "code error: %s declares no %s", getClassName(), KTString(name).Chars());
    return *found;
}

std::vector<const ktParameterSet::Value*> ktParameterSet::Find(std::string_view names) const {
    std::vector<const Value*> found;
    for (const std::string_view name : Words(names)) found.push_back(&GetDeclared(name));
    return found;
}

void ktParameterSet::OnPublish() {
    ktAppObject::OnPublish();
    PublishValues();
}

void ktParameterSet::PublishValues() {
    for (const Value& each : values_) {
        const auto publish = [&]<class T>(T* value) {
            if constexpr (kHasRange<T>)
                ktPublishInRange(*this, each.name, *value, each.range, each.description);
            else
                PublishVar(each.name, *value, each.description);
        };
        // Only DeclareChoice sets a choice, and it takes an int pointer, so the std::get here
        // matches the stored type.
        if (each.choice.last > 0)
            ktPublishChoice(*this, each.name, *std::get<int*>(each.address), each.choice, each.description);
        else
            std::visit(publish, each.address);
    }
}

// Copies

void ktParameterSet::SetDefaults() {
    const ktChange change(*this);
    // The defaults are whatever the constructor of the object's runtime class sets, so a derived
    // class needs no separate list of them.
    DeepCopyFrom(*ktDowncast<ktAppObject>(getClassInfo()->CreateObject()));
}

bool ktParameterSet::IsExpressionFree() const {
    bool free = ktAppObject::IsExpressionFree();
    for (const Value& each : values_)
        WithValue(each, [&](const auto& value) { free = free && ktRecordField::IsConstant(value); });
    return free;
}

// Both objects must be of the same class: entry i of one table is matched with entry i of the
// other, and std::get throws if their types differ. The copies are given the name space of the
// receiving object, not that of the source.
void ktParameterSet::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    const std::vector<Value>& originals = static_cast<const ktParameterSet&>(source).values_;
    ktNameSpace* nameSpace = GetNameSpace();
    for (std::size_t i = 0; i < values_.size(); ++i)
        WithValue(values_[i], [&]<class T>(T& value) {
            ktRecordField::Copy(value, *std::get<T*>(originals[i].address), nameSpace);
        });
}

// Builds the script that turns this object's values into those of edited, one line for each named
// value that differs. Equal sets give an empty string.
KTString ktParameterSet::GetAssignments(const KTString& path, const ktParameterSet& edited, std::string_view names,
                                        Comparison comparison) const {
    KTString script = "";
    for (const std::string_view name : Words(names)) {
        WithValue(GetDeclared(name), [&]<class T>(const T& value) {
            const T& wanted = *std::get<T*>(edited.GetDeclared(name).address);
            // Unless the comparison is exact, doubles that differ only within the tolerance
            // produce no line.
            if (comparison == Comparison::kExact ? value == wanted : AreNearlyEqual(value, wanted)) return;
            script += ktScriptLine(Assign(path, name, wanted));
        });
    }
    return script;
}

// Records

bool ktParameterSet::WriteLine(FBuff& out, std::string_view names) const {
    KTString line = "";
    for (const Value* each : Find(names))
        WithValue(*each, [&](const auto& value) { line += ktRecordField::Text(value) + " "; });
    // The names follow the values as a trailing comment: values with the texts 4 and 0.5 under the
    // names "a b" give "4 0.5 // a b".
    out.Append(line + "// " + KTString(names) + "\n");
    return true;
}

// Takes the values from the line in the order of names. After the first failure no further value
// is taken, but those already taken are not put back here.
bool ktParameterSet::Take(KTString& line, std::string_view names) {
    bool taken = true;
    for (const Value* each : Find(names))
        WithValue(*each, [&]<class T>(T& value) {
            // Kept so that the range check below can be given the value from before the read.
            const T before = value;
            taken = taken && ktRecordField::Take(value, line, GetNameSpace());
            if constexpr (kHasRange<T>) ktKeepInRange(each->name, value, each->range, before);
        });
    return taken;
}

bool ktParameterSet::ReadLine(const FBuff& in, const char* names, const char* subject) {
    KTString line = ktNextRecordLine(in);
    // The order matters: only after the values are taken can the rest of the line be tested. A
    // line with too few values or with surplus text is refused.
    return (Take(line, names) && ktIsEndOfLine(line)) || RefuseLine(in, names, subject);
}

// The list of names doubles as the required format shown to the user.
bool ktParameterSet::RefuseLine(const FBuff& in, const char* names, const char* subject) {
    return ktRefuseLine("Invalid %s parameters: %s   required format: %s\n", subject, in.getLastLine(),
                        KTString(Trimmed(names)).Chars());
}

bool ktParameterSet::ReadMemberBlock(TextBlock& in, ktAppObject& member, const char* what) {
    TextBlock block;
    // The next block must carry the member's class name. The message quotes the header of a block
    // of the wrong type, or the last line read if no block could be loaded.
    if (!block.LoadBlock(in) || !block.IsType(member.getClassName()))
        return ktRefuseLine("Missing %s: %s", what, block.Loaded() ? block.getHeader() : in.getLastLine());
    // An error raised while reading counts as failure even if ReadBlock returned true. It is then
    // cleared, so the caller learns of it only through the false result.
    if (member.ReadBlock(block) && !error) return true;
    error.reset();
    return false;
}

void ktParameterSet::HandTemperatureToDevice(double celsius, const char* engine) {
    ktDevice* device = GetDevice();
    if (!device || DoublesAreEqual(celsius, kDefaultTemperature)) return;
    const double present = device->GetTemperature();
    // The first engine with a temperature other than the default decides. With the device at 25,
    // an engine asking for 80 sets it; a later 80 is accepted again, while a later 60 is reported
    // and the device stays at 80.
    if (DoublesAreEqual(present, kDefaultTemperature) || DoublesAreEqual(present, celsius)) {
        device->SetTemperature(celsius);
        wlprintf("Using temperature of %.8g%s specified in the %s engine for all engines\n", celsius,
                 ktDegreesCString.Chars(), engine);
    } else {
        SyntaxErr(
            "Different values for the temperature of the device were specified in different engines\n"
            "   ignoring temperature of %.8g%s specified in the %s engine\n",
            celsius, ktDegreesCString.Chars(), engine);
    }
}
