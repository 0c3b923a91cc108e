#pragma once

#include <string_view>
#include <variant>
#include <vector>

#include "editor/objects/choice.h"
#include "editor/objects/ktappobject.h"
#include "structure/fdtd/valuerange.h"

/// A document object that consists of named values. Its constructor declares each once; it is then published, copied
/// and asked for expressions here, and record lines and statements name it as scripts do. `names` are separated by
/// blanks. Every older minor version of the record is accepted.
class ktParameterSet : public ktAppObject {
public:
    /// A sub-object is only published; AdoptMember does the rest for it.
    using Address = std::variant<bool*, int*, KTString*, ktParameter<int>*, ktParameter<double>*, KTObject*>;
    struct Value {
        KTString name;
        Address address;
        KTString description;
        ktLimits range = {};
        ktChoice choice{};  ///< of a code; else its last is 0
    };

    /// Of a name that is declared.
    const Value& GetDeclared(std::string_view name) const;
    /// Makes it equal to a new object of its class.
    void SetDefaults();

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    enum class Comparison { kExact, kTolerant };

    /// Statements cannot bring a number out of its range, nor can records.
    void Declare(KTString name, Address value, KTString description, ktLimits range = {});
    void DeclareChoice(KTString name, int* code, ktChoice choice, KTString description);
    void OnPublish() override;
    /// Without the commands of all document objects, for a set whose members appear among its owner's.
    void PublishValues();

    /// The names are the line's comment. Always true, so that lines can be chained with &&.
    bool WriteLine(FBuff& out, std::string_view names) const;
    /// Reads the next line, and reports a bad one as "Invalid <subject> parameters: ... required format: <names>".
    bool ReadLine(const FBuff& in, const char* names, const char* subject);
    /// Reads the values from the front of the line, and removes them there. Reports nothing.
    bool Take(KTString& line, std::string_view names);
    static bool RefuseLine(const FBuff& in, const char* names, const char* subject);
    /// Reads the next block into a member; `what` names it when the block is missing.
    static bool ReadMemberBlock(TextBlock& in, ktAppObject& member, const char* what);
    /// Old records keep a temperature with each engine, where the document has one for all.
    void HandTemperatureToDevice(double celsius, const char* engine);

    /// The statements that give the object at `path`, which is like this one, those values of `edited` that differ.
    KTString GetAssignments(const KTString& path, const ktParameterSet& edited, std::string_view names,
                            Comparison comparison) const;

private:
    std::vector<const Value*> Find(std::string_view names) const;

    std::vector<Value> values_;
};
