/*
 * Turns text into lines and back, and fetches a node's text through WriteTB. Joined ends each line
 * with a newline, even if the text split had none at its end.
 */
#include "robustness/nodetext.h"

#include <sstream>

#include "common/files/textblock.h"
#include "ui/projects/ktprojnode.h"

Lines LinesOf(std::string_view text) {
    std::istringstream in{std::string(text)};
    Lines lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    return lines;
}

std::string Joined(const Lines& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}

std::string TextOf(ktProjectNode& node) {
    TextBlock block;
    node.WriteTB(block);
    return std::string(block.Text());
}
