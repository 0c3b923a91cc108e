#pragma once

#include <string>
#include <string_view>
#include <vector>

class ktProjectNode;

using Lines = std::vector<std::string>;

Lines LinesOf(std::string_view text);
std::string Joined(const Lines& lines);
/// What a node would save.
std::string TextOf(ktProjectNode& node);
