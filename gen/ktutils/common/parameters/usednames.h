#pragma once

#include <string_view>
#include <vector>

/// The names of the variables that an expression uses, each once, in the order of their first use. Built-in functions
/// and constants are not among them, nor is the index of a sum or product within its body.
std::vector<std::string_view> UsedNames(std::string_view expression);
