#pragma once

// Numbers in the binary state of the gain models, stored as they lie in memory. For the sources of this folder.

#include <cstdio>

#include "common/parameters/ktparameter.h"

/// A failure stays in the stream's error flag.
struct BinaryItemWriter {
    bool operator()(const auto&... items) const { return (Put(items), ...), true; }
    void Put(const auto& item) const { std::fwrite(&item, sizeof item, 1, file); }
    template <class T>
    void Put(const ktParameter<T>& parameter) const {
        Put(parameter.GetValue());
    }

    FILE* file;
};

/// False at the first item that is missing.
struct BinaryItemReader {
    bool operator()(auto&... items) const { return (Get(items) && ...); }
    bool Get(auto& item) const { return std::fread(&item, sizeof item, 1, file) == 1; }
    bool Get(bool& flag) const {
        const int byte = std::fgetc(file);
        flag = byte > 0;
        return byte != EOF;
    }
    template <class T>
    bool Get(ktParameter<T>& parameter) const {
        T value{};
        return Get(value) && (parameter.SetValue(value), true);
    }

    FILE* file;
};
