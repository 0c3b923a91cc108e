#pragma once

#include <functional>

#include "ui/projects/ktprojnode.h"

/// What notes and scripts share: a free text, stored as lines that begin with ">".
class ktTextNode : public ktProjectNode {
public:
    ktTextNode() = default;
    ktTextNode(const ktTextNode& other) : ktProjectNode() { *this = other; }
    /// Takes the name and the text.
    ktTextNode& operator=(const ktTextNode& other);

    const KTString& getText() const { return text_; }
    // These raise the property-changed events.
    void setText(KTString text);
    void AppendText(const KTString& text);
    void ClearText() { setText(""); }

    /// The function is called before the text is written, run or continued, so that an open window can hand in what
    /// was typed. Empty for none.
    void setEditCollector(std::function<void()> collector) { editCollector_ = std::move(collector); }

    bool CanEnShow() const override { return true; }

protected:
    void CollectEdits() const;
    void PublishText();

    /// False, with the reason in `error`, for a block of another type or version.
    static bool StartReading(TextBlock& block, const TBlockSig& sig);
    /// Reads the rest of the body as the text.
    void FinishReading(TextBlock& block);
    void StartWriting(TextBlock& block, const TBlockSig& sig) const;
    /// Writes the text and the end line. False, with the reason in `error`, when it fails.
    bool FinishWriting(TextBlock& block);

private:
    KTString text_ = "";
    std::function<void()> editCollector_;
};
