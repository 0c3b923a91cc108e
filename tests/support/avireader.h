#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <map>
#include <string>
#include <vector>

/// Takes an AVI file apart as a player does, and fails the test where its sizes do not add up.
class AviReader {
public:
    explicit AviReader(const std::string& bytes) { ReadChunks(bytes); }

    /// The n-th 32-bit number of a chunk.
    std::uint32_t Number(const std::string& tag, int n) const { return NumberAt(chunks.at(tag), 4 * n); }
    int Width() const { return static_cast<int>(Number("strf", 1)); }
    int Height() const { return static_cast<int>(Number("strf", 2)); }
    /// As 0xRRGGBB; y counts from the top.
    std::uint32_t Pixel(int frame, int x, int y) const {
        return NumberAt(frames.at(frame), 4 * ((Height() - 1 - y) * Width() + x));
    }

    std::map<std::string, std::string> chunks;
    std::vector<std::string> frames;

private:
    static std::uint32_t NumberAt(std::string_view bytes, std::size_t offset) {
        std::uint32_t number = 0;
        bytes.copy(reinterpret_cast<char*>(&number), sizeof number, offset);
        return number;
    }

    void ReadChunks(std::string_view bytes) {
        while (!bytes.empty()) {
            ASSERT_GE(bytes.size(), 8u);
            const std::string tag(bytes.substr(0, 4));
            const std::size_t size = NumberAt(bytes, 4);
            ASSERT_LE(8 + size, bytes.size()) << tag;
            const std::string_view content = bytes.substr(8, size);
            if (tag == "RIFF" || tag == "LIST")
                ReadChunks(content.substr(4));
            else if (tag == "00db")
                frames.emplace_back(content);
            else
                chunks[tag] = content;
            bytes.remove_prefix(8 + size);
        }
    }
};
