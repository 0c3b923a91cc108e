#pragma once

#include <string>

#include "common/files/textblock.h"

inline TextBlock BlockOf(const std::string& text) {
    TextBlock block;
    block.LoadBlock(text.c_str());
    return block;
}

std::string RecordOf(const auto& model, const auto&... arguments) {
    TextBlock block;
    model.WriteTB(block, arguments...);
    return std::string(block.Text());
}

bool ReadRecord(auto& model, const std::string& text, const auto&... arguments) {
    TextBlock block = BlockOf(text);
    return model.ReadTB(block, arguments...);
}

inline std::string Replaced(std::string text, const std::string& from, const std::string& to) {
    return text.replace(text.find(from), from.size(), to);
}
