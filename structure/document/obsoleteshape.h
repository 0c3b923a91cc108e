#pragma once

#include "editor/placed/ktplacedshape.h"

/// What old files have for every 2D shape. It is only read: its structure replaces it at once.
class FsAppPlacedShapeObject : public ktAppPlacedShapeObject {
    KT_DECLARE_CLASS(FsAppPlacedShapeObject)
public:
    const char* GetTypeName() const override { return "obsolete shape"; }
    bool IsNegative() const override { return negative_; }
    /// A rectangle, an ellipse or a polygon; null for any other outline.
    std::unique_ptr<ktAppPlacedObject> CreateReplacement() override;

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool ReadContent(TextBlock& in) override;

private:
    bool negative_ = false;
};
