#include "ui/projects/damagedtext.h"

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "common/errors/kterror.h"
#include "common/files/blocklines.h"
#include "common/text/ascii.h"
#include "common/text/excerpt.h"

namespace {

constexpr TBlockSig kSignature{"ktDamagedText", 1, 0};
constexpr char kLineMark = '>';
constexpr std::string_view kEndOfFileMark = "\x1a";

struct Line {
    std::string_view text;  ///< without its line end
    int number;             ///< in the file, from 1
    std::size_t column;     ///< of its first letter
    int step;               ///< as of TextBlock::NestingStep

    bool IsBlank() const { return Trimmed(text).empty() || Trimmed(text) == kEndOfFileMark; }
    bool Opens(std::size_t at) const { return step > 0 && column == at; }
    bool Closes(std::size_t at) const { return step < 0 && column == at; }
};

using Lines = std::span<const Line>;

std::vector<Line> LinesFrom(std::string_view file, std::size_t start) {
    std::vector<Line> lines;
    int number = 1 + static_cast<int>(std::ranges::count(file.substr(0, start), '\n'));
    for (std::string_view rest = file.substr(start); !rest.empty();) {
        const std::string_view text = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(text.size() + 1, rest.size()));
        const std::size_t column = std::min(text.find_first_not_of(" \t"), text.size());
        lines.push_back({text, number++, column, ktNestingStep(text)});
    }
    return lines;
}

/// Whether most blocks stand further in than the one around them. A damaged line upsets only its neighbours.
bool HasIndents(Lines lines) {
    int balance = 0;
    const Line* last = nullptr;
    for (const Line& line : lines) {
        if (line.step == 0) continue;
        if (last) {
            const auto further = static_cast<std::ptrdiff_t>(line.column - last->column) * line.step;
            balance += (line.step == last->step ? further > 0 : further == 0) ? 1 : -1;
        }
        last = &line;
    }
    return balance > 0;
}

/// Where the nodes of the project begin. Nothing when that is not further in than the project itself.
std::optional<std::size_t> ColumnOfNodes(Lines body, std::size_t columnOfProject) {
    std::vector<std::size_t> columns;
    for (const Line& line : body)
        if (line.step != 0 && line.column > columnOfProject) columns.push_back(line.column);
    if (columns.empty()) return std::nullopt;
    // The first node's "begin" and the last one's "end" tell, though a node between them may stand elsewhere.
    return columns.front() == columns.back() ? columns.front() : std::ranges::min(columns);
}

/// The number of lines of the sound block that they begin with, or 0.
std::size_t LengthOfBlock(Lines lines, std::size_t column) {
    if (lines.empty() || !lines[0].Opens(column)) return 0;
    int depth = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        depth += lines[i].step;
        if (lines[i].Closes(column)) return depth == 0 ? i + 1 : 0;
        if (depth <= 0) return 0;
    }
    return 0;
}

/// The project's own lines, which stand before its nodes. A line with deeper ones or an "end" behind it began a block.
std::size_t NumOwnLines(Lines body, std::size_t column) {
    std::size_t count = 0;
    while (count < body.size() && body[count].step == 0 && body[count].column <= column) {
        const auto next = std::ranges::find_if_not(body.subspan(count + 1), &Line::IsBlank);
        if (next != body.end() && (next->column > column || next->step < 0)) break;
        ++count;
    }
    return count;
}

KTString Report(const char* fault, const Line& line) {
    return ktFormat("%s in line %d: %s", fault, line.number, Excerpt(Trimmed(line.text)).Chars());
}

/// Says which line does not fit the indents. Where the last one of that column is neither a "begin" nor an "end", it
/// should have been one.
KTString FaultIn(Lines lines) {
    std::vector<const Line*> open;
    const auto lastAt = [&](std::size_t column, std::size_t end) -> const Line* {
        while (end-- > 0)
            if (!lines[end].IsBlank() && lines[end].column == column)
                return lines[end].step == 0 ? &lines[end] : nullptr;
        return nullptr;
    };
    const auto missingEnd = [&](std::size_t end) {
        const Line* misspelt = lastAt(open.back()->column, end);
        return misspelt ? Report("Expected \"end\"", *misspelt) : Report("Missing \"end\" of the block", *open.back());
    };
    const auto missingBegin = [&](std::size_t end) {
        const Line* misspelt = lastAt(lines[end].column, end);
        return misspelt ? Report("Expected \"begin\"", *misspelt) : Report("\"end\" without \"begin\"", lines[end]);
    };
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines[i];
        // A block begins deeper than the one around it, and ends where it began.
        if (line.step > 0) {
            if (!open.empty() && line.column <= open.back()->column) return missingEnd(i);
            open.push_back(&line);
        } else if (line.step < 0) {
            if (!open.empty() && line.column < open.back()->column) return missingEnd(i);
            if (open.empty() || line.column > open.back()->column) return missingBegin(i);
            open.pop_back();
        }
    }
    if (!open.empty()) return missingEnd(lines.size());
    const auto first = std::ranges::find_if_not(lines, &Line::IsBlank);
    return Report("Expected the beginning of a project node", first == lines.end() ? lines[0] : *first);
}

/// Also when the word in front of it is misspelt.
KTString NameInHeader(std::string_view line) {
    const std::size_t type = line.find('<');
    if (type == line.npos) return "";
    TextBlock block;
    block.LoadBlock(("begin " + KTString(line.substr(type)) + "\nend\n").Chars());
    return block.getName();
}

void AppendLines(std::string& text, Lines lines) {
    for (const Line& line : lines) text.append(line.text).push_back('\n');
}

void AppendDamaged(std::string& text, Lines lines, std::size_t column) {
    if (std::ranges::all_of(lines, &Line::IsBlank)) return;
    std::string damaged;
    for (const Line& line : lines) damaged.append(line.text.substr(std::min(column, line.column))).push_back('\n');
    text += ktDamagedText(FaultIn(lines), std::move(damaged)).AsBlock(NameInHeader(lines[0].text)).Text();
}

/// False for a project that was closed by the "end" of a node. Text behind a whole one, such as another project, is not
/// part of it.
bool EndsWhereItBegan(const TextBlock& project) {
    const std::vector<Line> lines = LinesFrom(project.Text(), 0);
    return lines.front().column == lines.back().column;
}

/// The project that begins at a position in a file's text. Nothing when the indents don't tell where its nodes are, or
/// its own end is missing. One that can't be loaded by the count of its lines has nothing better than its indents.
std::optional<std::string> MendedProject(std::string_view file, std::size_t start, bool isLoaded) {
    const std::vector<Line> all = LinesFrom(file, start);
    if (all.empty() || all[0].step <= 0 || (isLoaded && !HasIndents(all))) return std::nullopt;
    const auto end =
        std::ranges::find_if(all.rbegin(), all.rend(), [&](const Line& line) { return line.Closes(all[0].column); });
    if (end == all.rend()) return std::nullopt;
    const std::size_t endAt = all.rend() - end - 1;
    Lines body = Lines(all).subspan(1, endAt - 1);
    const std::optional<std::size_t> column = ColumnOfNodes(body, all[0].column);
    if (!column) return std::nullopt;

    std::string text;
    const std::size_t numOwnLines = NumOwnLines(body, *column);
    AppendLines(text, Lines(all).first(1 + numOwnLines));
    for (body = body.subspan(numOwnLines); !body.empty();) {
        const std::size_t length = LengthOfBlock(body, *column);
        AppendLines(text, body.first(length));
        // What comes before the next node is damaged. A first line that begins no sound block belongs to it.
        std::size_t next = std::max<std::size_t>(length, 1);
        while (next < body.size() && !body[next].Opens(*column)) ++next;
        AppendDamaged(text, body.subspan(length, next - length), *column);
        body = body.subspan(next);
    }
    AppendDamaged(text, Lines(all).subspan(endAt + 1), *column);
    AppendLines(text, Lines(all).subspan(endAt, 1));
    return text;
}

/// What follows the word "end" in its line; empty for blanks alone.
std::string_view TextBehindWord(std::string_view endLine) {
    return WithoutLeadingSpace(WithoutLeadingSpace(endLine).substr(std::string_view("end").size()));
}

/// Leaves the source right behind the project's "end", where a remark may follow in the same line.
bool LoadUpToItsEnd(TextBlock& project, FBuff& source) {
    const std::size_t start = source.getPosn();
    if (!project.LoadBlock(source)) return false;
    const std::string_view text = project.Text();
    const std::string_view endLine = text.substr(text.rfind('\n', text.size() - 2) + 1);
    source.SkipComments(false);
    source.setPosn(start + text.size() - TextBehindWord(endLine).size());
    return true;
}

}  // namespace

bool ktLoadProjectBlock(TextBlock& project, FBuff& source) {
    const unsigned start = source.getPosn();
    const bool isLoaded = LoadUpToItsEnd(project, source);
    if (isLoaded && (EndsWhereItBegan(project) || ktTextBehind(source).empty())) return true;

    const std::optional<std::string> mended = MendedProject(source.Text(), start, isLoaded);
    if (!mended) return isLoaded;
    error.reset();
    source = FBuff(*mended);
    return LoadUpToItsEnd(project, source);
}

void ktReportTextAtEnds(const TextBlock& project) {
    const TextBlock lines = project;
    lines.SkipComments(false);
    for (lines.GotoBody(); !lines.EOB();) {
        const std::string_view line = lines.NextLine();
        if (ktNestingStep(line) < 0 && !ktIsBlankOrComment(TextBehindWord(line)))
            wlprintf("What follows this \"end\" is not used, and will not be saved:\n   %s\n",
                     Excerpt(Trimmed(line)).Chars());
    }
}

std::string_view ktTextBehind(const FBuff& buffer) {
    const std::string_view text = buffer.Text().substr(buffer.getPosn());
    buffer.getcl();
    const std::string_view afterComments = Trimmed(buffer.Text().substr(buffer.getPosn()));
    return afterComments.empty() || afterComments == kEndOfFileMark ? "" : text;
}

// ktDamagedText

bool ktDamagedText::IsIn(const TextBlock& block) {
    return block.IsType(kSignature);
}

ktDamagedText::ktDamagedText(KTString report, std::string_view text) : report(std::move(report)), text(text) {
    if (!text.ends_with('\n')) this->text += '\n';
}

ktDamagedText::ktDamagedText(const TextBlock& block) {
    const TextBlock lines = block;
    lines.SkipComments(false);
    lines.GotoBody();
    report = Trimmed(lines.NextLine());
    while (!lines.EOB()) text += lines.NextLine().substr(1);
}

TextBlock ktDamagedText::AsBlock(const KTString& name) const {
    std::string marked = TextBlock::MakeTBlockHeader(kSignature, name);
    marked.append(report.View()).push_back('\n');
    const FBuff lines(text);
    for (std::string_view line; !(line = lines.NextLine()).empty();) (marked += kLineMark) += line;
    TextBlock block;
    block.LoadBlock((marked + "end\n").c_str());
    return block;
}
