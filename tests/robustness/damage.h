#pragma once

#include <random>
#include <string>

/// What broken transfers, full disks and careless hands make of a text file: it is cut, or bytes, numbers, lines and
/// blocks of it are changed, doubled, lost or swapped.
std::string Damaged(std::string text, std::mt19937& random);

/// The same for a binary file.
std::string DamagedBytes(std::string bytes, std::mt19937& random);
