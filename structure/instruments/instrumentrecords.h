#pragma once

// What the readers of the instruments share. Their records went through many versions, whose lines are only ever read.

#include "common/files/textblock.h"
#include "common/records/recordline.h"
#include "editor/objects/choice.h"

class KTObject;

/// Reads one line at a time, and reports one with too few fields, or too many, as "Invalid <subject> parameters: ...".
class ktFieldReader {
public:
    ktFieldReader(const TextBlock& in, KTObject& owner, const char* subject);

    /// `names` says in the report what the line should hold.
    bool Read(const char* names, auto&... fields) {
        NextLine();
        return ((Take(fields) && ...) && IsAtEnd()) || Refuse(names);
    }
    /// For a line of which a field may be missing. Nothing is reported.
    void NextLine() { line_ = ktNextRecordLine(in_); }
    bool Take(auto& field) { return ktRecordField::Take(field, line_, nameSpace_); }
    bool IsAtEnd() const { return ktIsEndOfLine(line_); }

private:
    bool Refuse(const char* names) const;

    const TextBlock& in_;
    ktNameSpace* nameSpace_;
    const char* subject_;
    KTString line_;
};

struct ktChoiceField {
    /// One out of range is reported with the line that was read last, and replaced; the answer is then false. Nothing
    /// else of the object is lost.
    bool Check(int& code, const TextBlock& in, const char* subject) const;

    const char* name;
    ktChoice codes;
    int fallback;
    const char* advice;
};

inline constexpr ktChoiceField ktLayerPolarisationField{
    "polarisation",
    {1, 2},
    1,
    "polarisation must be 1 for electric field parallel to layers or 2 for magnetic field parallel to layers\n"
    "   reverting to default polarisation"};
inline constexpr ktChoiceField ktModeSolverField{
    "mode solver",
    {1, 3},
    1,
    "mode solver must be 1, 2 or 3 for effective index solver or to import from .amf or .bmf file respectively\n"
    "   reverting to default mode solver"};
inline constexpr ktChoiceField ktProfileMethodField{
    "profile method",
    {1, 2},
    1,
    "profile method must be 1 for uniform or 2 for section-variant\n   reverting to default profile method"};
