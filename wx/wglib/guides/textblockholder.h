#pragma once

#include <memory>

class TextBlock;

/// The text from which an object was last read, kept so that writing it again keeps the user's comments.
class TextBlockHolder {
public:
    TextBlockHolder();
    ~TextBlockHolder();
    /// Copies start empty.
    TextBlockHolder(const TextBlockHolder&);
    TextBlockHolder& operator=(const TextBlockHolder&);

    TextBlock* Ensure();
    /// Null until Ensure has been called.
    TextBlock* Get() const { return block_.get(); }
    void Clear();
    void CopyTextOf(const TextBlockHolder& other);

private:
    std::unique_ptr<TextBlock> block_;
};
