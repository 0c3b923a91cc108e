#pragma once

#include "circuit/views/uivqobject.h"

class VqConnection;

/// A line of three segments between two terminals.
class uiVqConnection : public uiVqAttachment {
public:
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override;

protected:
    /// How many pixels beside it the line is hit, and its selection is marked.
    static constexpr double kReach = 5;

    const VqConnection& GetConnection() const;
    /// The same for the middle segment.
    virtual double GetMiddleReach(const RectTransform&) const { return kReach; }
    /// The pixels at each end that are left to the terminal.
    virtual double GetUnhitEnds() const { return 0; }
};

class uiVqLink : public uiVqConnection {
    VQ_DECLARE_VIEW(uiVqLink)
    void Draw(uiDrawOptions& options) override;
    /// A link has nothing to edit.
    void OnEditProperties() override {}

protected:
    std::unique_ptr<wxMenu> NewContextMenu() override;
};

/// Green, with the zigzag of a resistor in its middle.
class uiVqWire : public uiVqConnection {
    VQ_DECLARE_VIEW(uiVqWire)
    void Draw(uiDrawOptions& options) override;

protected:
    double GetMiddleReach(const RectTransform& transform) const override;
    double GetUnhitEnds() const override { return kReach + 1; }
};
