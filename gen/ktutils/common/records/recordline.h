#pragma once

// A line of a saved record is declared once; its writer, reader and copy follow from the declaration:
//
//     constexpr ktRecordLine kSize("length width", &Taper::length, &Taper::width);
//
//     kSize.Write(out, *this);               // 100.000000 "2*w" // length width
//     kSize.Read(in, *this, "taper size");   // or: Invalid taper size parameters: ...   required format: length width
//     CopyLines(*this, source, kSize, kLoss);
//     AreExpressionFree(*this, kSize, kLoss);
//
// A field is a pointer to a member, or anything else that gives a reference for an object, such as
// `[](auto& device) -> auto& { return device.grid.spacing; }`. Lines that name private members are declared inside the
// class, for instance as static members of a nested `struct Lines` that only the source file defines.
//
//     int, bool, enum    "%d"
//     double, float      "%lf", or Formatted(&T::x, "%.9g"); always with as many digits as it takes to read back equal
//     complex            two such numbers
//     ktParameter        the number, or the expression in double quotes
//     KTString           in double quotes; read also as one bare word

#include <complex>
#include <functional>
#include <string_view>
#include <tuple>
#include <type_traits>

#include "common/files/fbuff.h"
#include "common/parameters/ktparameter.h"

/// A field whose numbers prefer another printf format than "%lf".
template <class Field>
struct Formatted {
    constexpr Formatted(Field field, const char* format = "%lf") : field(field), format(format) {}

    Field field;
    const char* format;
};

/// The next line of a record; empty, and thus without the fields of any line, when a nested block or the record's end
/// comes in its place.
KTString ktNextRecordLine(const FBuff& in);
/// While it lives, records are read that are of an older version, or that are not. A line of theirs may go on behind
/// its fields, with values that nobody reads any more. In any other record it is damaged, or that of a list.
class ktOlderRecord {
public:
    explicit ktOlderRecord(bool isOlder);
    ~ktOlderRecord();
    ktOlderRecord(const ktOlderRecord&) = delete;
    ktOlderRecord& operator=(const ktOlderRecord&) = delete;

    static bool IsBeingRead() { return isBeingRead_; }

private:
    static bool isBeingRead_;
    bool outer_;
};
/// False for the rest of a line that goes on with another value, and should not.
bool ktIsEndOfLine(std::string_view rest);
/// Reads a line that is one text in double quotes. In an older record it may lack them, and the text is empty; else it
/// is reported as ktRecordLine::Read does.
bool ktReadQuotedLine(const FBuff& in, KTString& text, const char* subject, const char* name);
/// Reports a bad line with SyntaxErr and answers false, for `return kLine.Read(in, *this) || ktRefuseLine(...)`.
[[gnu::format(printf, 1, 2)]] bool ktRefuseLine(const char* format, ...);

/// The fields of one line, each kind in its one form. Lines that ktRecordLine cannot describe are made with these.
namespace ktRecordField {

KTString Text(int value, const char* = nullptr);
KTString Text(float value, const char* format = "%lf");
KTString Text(double value, const char* format = "%lf");
KTString Text(const std::complex<double>& value, const char* format = "%lf");
KTString Text(const KTString& text, const char* = nullptr);
template <class T>
KTString Text(const ktParameter<T>& parameter, const char* = nullptr) {
    return parameter.Write();
}
template <class T>
requires std::is_enum_v<T> KTString Text(T code, const char* = nullptr) {
    return Text(static_cast<int>(code));
}

/// Each reads a field from the front of `line` and removes it there. An expression needs a name space.
bool Take(int& value, KTString& line, ktNameSpace* = nullptr);
bool Take(bool& value, KTString& line, ktNameSpace* = nullptr);
bool Take(float& value, KTString& line, ktNameSpace* = nullptr);
bool Take(double& value, KTString& line, ktNameSpace* = nullptr);
bool Take(std::complex<double>& value, KTString& line, ktNameSpace* = nullptr);
bool Take(KTString& text, KTString& line, ktNameSpace* = nullptr);
template <class T>
bool Take(ktParameter<T>& parameter, KTString& line, ktNameSpace* nameSpace);
/// Any number is accepted, so the enumeration must have int as its fixed type.
template <class T>
requires std::is_enum_v<T>
bool Take(T& code, KTString& line, ktNameSpace* = nullptr) {
    int number = 0;
    if (!Take(number, line)) return false;
    code = static_cast<T>(number);
    return true;
}

template <class T>
void Copy(T& to, const T& from, ktNameSpace*) {
    to = from;
}
template <class T>
void Copy(ktParameter<T>& to, const ktParameter<T>& from, ktNameSpace* nameSpace) {
    to.CopyFrom(nameSpace, from);
}

bool IsConstant(const auto&) {
    return true;
}
template <class T>
bool IsConstant(const ktParameter<T>& parameter) {
    return parameter.IsValue();
}

/// That of the object, if it is of a kind that has one.
ktNameSpace* NameSpaceOf(auto& object) {
    if constexpr (requires { object.GetNameSpace(); })
        return object.GetNameSpace();
    else
        return nullptr;
}

}  // namespace ktRecordField

/// One line of a record: some fields of an object, and a comment that names them.
template <class... Fields>
class ktRecordLine {
public:
    /// `comment` stands behind " // " exactly as given; an empty one leaves the line without comment.
    constexpr ktRecordLine(const char* comment, Fields... fields) : comment_(comment), fields_(Formatted(fields)...) {}

    /// Always true, so that lines can be chained with &&.
    bool Write(FBuff& out, const auto& object) const {
        KTString line;
        ForEach([&](const auto& each) {
            if (!line.Empty()) line += " ";
            line += ktRecordField::Text(std::invoke(each.field, object), each.format);
        });
        out.Append(line + (*comment_ ? " // " : "") + comment_ + "\n");
        return true;
    }

    /// Reads the next line. One with too few fields, or too many, changes nothing and is not reported; it is
    /// `in.getLastLine()`.
    bool Read(const FBuff& in, auto& object) const { return Read(in, object, ktRecordField::NameSpaceOf(object)); }
    bool Read(const FBuff& in, auto& object, ktNameSpace* nameSpace) const {
        return ParseWhole(ktNextRecordLine(in), object, nameSpace);
    }
    /// The same, but a bad line is reported as "Invalid <subject> parameters: <line>   required format: <comment>".
    bool Read(const FBuff& in, auto& object, const char* subject) const {
        return Read(in, object) || ktRefuseLine("Invalid %s parameters: %s   required format: %s\n", subject,
                                                in.getLastLine(), KTString(Trimmed(comment_)).Chars());
    }
    /// The same for a line that was read already.
    bool ParseWhole(KTString line, auto& object, ktNameSpace* nameSpace) const {
        return Parse(line, object, nameSpace, ktIsEndOfLine);
    }
    /// Takes all fields from the front of the text, or none.
    bool Parse(KTString line, auto& object, ktNameSpace* nameSpace) const {
        return Parse(line, object, nameSpace, [](std::string_view) { return true; });
    }
    /// Expressions are made anew in `nameSpace`.
    template <class Object>
    void Copy(Object& to, const Object& from, ktNameSpace* nameSpace) const {
        ForEach([&](const auto& each) {
            ktRecordField::Copy(std::invoke(each.field, to), std::invoke(each.field, from), nameSpace);
        });
    }

    bool IsExpressionFree(const auto& object) const {
        bool free = true;
        ForEach([&](const auto& each) { free = free && ktRecordField::IsConstant(std::invoke(each.field, object)); });
        return free;
    }

    /// Expressions are equal when their texts are.
    template <class Object>
    bool AreEqual(const Object& a, const Object& b) const {
        bool equal = true;
        ForEach([&](const auto& each) { equal = equal && std::invoke(each.field, a) == std::invoke(each.field, b); });
        return equal;
    }

    const char* Comment() const { return comment_; }
    /// The same line for objects that name its fields otherwise. The text must outlive the result.
    constexpr ktRecordLine WithComment(const char* comment) const {
        ktRecordLine line = *this;
        line.comment_ = comment;
        return line;
    }

private:
    bool Parse(KTString& line, auto& object, ktNameSpace* nameSpace, auto acceptsRest) const {
        auto members = std::apply([&](auto&... each) { return std::tie(std::invoke(each.field, object)...); }, fields_);
        auto values = std::apply([](auto&... each) { return std::tuple(std::decay_t<decltype(each)>{}...); }, members);
        const auto take = [&](auto&... value) { return (ktRecordField::Take(value, line, nameSpace) && ...); };
        if (!std::apply(take, values) || !acceptsRest(line)) return false;
        members = std::move(values);
        return true;
    }

    void ForEach(auto visit) const {
        std::apply([&](const auto&... each) { (visit(each), ...); }, fields_);
    }

    const char* comment_;
    std::tuple<decltype(Formatted(std::declval<Fields>()))...> fields_;
};

/// Copies the lines' fields into the name space of `to`. `from` may be given as a base, but must be of the same class.
template <class Object>
void CopyLines(Object& to, const auto& from, const auto&... lines) {
    ktNameSpace* nameSpace = ktRecordField::NameSpaceOf(to);
    (lines.Copy(to, static_cast<const Object&>(from), nameSpace), ...);
}

bool WriteLines(FBuff& out, const auto& object, const auto&... lines) {
    return (lines.Write(out, object) && ...);
}

bool AreExpressionFree(const auto& object, const auto&... lines) {
    return (lines.IsExpressionFree(object) && ...);
}
