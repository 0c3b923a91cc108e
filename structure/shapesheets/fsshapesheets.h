/*
 * Declares one sheet class per kind of shape over a common base, so that a dialog is put together
 * by a chain of constructors. A derived constructor hands its shape up by reference, and the base
 * part of the sheet is finished before the derived body runs, so the rows of a general shape come
 * before those of a more special one. The inheritance of the sheets has to follow that of the
 * shapes: FsCuboidPropEditor can pass its FsCuboid to FsRectanglePropEditor because a cuboid
 * converts to a rectangle.
 */
#pragma once

// The property sheets of the shapes. Each edits a copy that has the parent of its original.

#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/rowrules.h"

// The sheets take shapes by reference, so the names are enough here. A source file that passes a
// shape up to a base sheet needs the full definition for the conversion.
class FsArc;
class FsCuboid;
class FsCylinder;
class FsEllipse;
class FsEllipsoid;
class FsPath;
class FsPolygon;
class FsPyramid;
class FsRectangle;
class FsRightPrism;
class FsRightTriangle;
class FsShape;
class FsSizedShape;
class FsTruncatedEllipsoidY;
class FsTruncatedEllipsoidZX;

/// A derived sheet adds the rows of its geometry; those of layer and grading follow them.
class FsShapePropEditor : public ktAppPlacedObjectPropEditor {
public:
    FsShapePropEditor(wxWindow* parent, const wxPoint& position, FsShape& shape);

    bool Execute(bool readOnly = false) override;

protected:
    /// These are locked while the shape takes its sizes from its grading file.
    void AddSizeRows(FsSizedShape& shape);
    void AddHeightRow(FsSizedShape& shape, const char* bodyName);

private:
    void ApplyRows() override;
    // The constructor of this class is too early for these rows, as it runs before a derived one
    // has added its geometry.
    Row* AddLayerRows();
    void AddGradingRows(const Row* negative);

    // Held by reference, so the shape has to outlive the sheet.
    FsShape& shape_;
    // Being const, it keeps what the constructor stores, whatever is entered later.
    const KTString oldGradingFile_;
    std::vector<int> offeredLayers_;
    int layerChoice_ = 0;
    ktRowRules::Rows sizeRows_;
    // Declared after sizeRows_, so it is built after those rows and destroyed before them.
    ktRowRules rules_{*this};
};

class FsRectanglePropEditor : public FsShapePropEditor {
public:
    FsRectanglePropEditor(wxWindow* parent, const wxPoint& position, FsRectangle& shape);
};

class FsCuboidPropEditor : public FsRectanglePropEditor {
public:
    FsCuboidPropEditor(wxWindow* parent, const wxPoint& position, FsCuboid& shape);
};

class FsCylinderPropEditor : public FsRectanglePropEditor {
public:
    FsCylinderPropEditor(wxWindow* parent, const wxPoint& position, FsCylinder& shape);
};

class FsRightPrismPropEditor : public FsRectanglePropEditor {
public:
    FsRightPrismPropEditor(wxWindow* parent, const wxPoint& position, FsRightPrism& shape);
};

class FsPyramidPropEditor : public FsRectanglePropEditor {
public:
    FsPyramidPropEditor(wxWindow* parent, const wxPoint& position, FsPyramid& shape);
};

class FsRightTrianglePropEditor : public FsShapePropEditor {
public:
    FsRightTrianglePropEditor(wxWindow* parent, const wxPoint& position, FsRightTriangle& shape);
};

class FsPolygonPropEditor : public FsShapePropEditor {
public:
    FsPolygonPropEditor(wxWindow* parent, const wxPoint& position, FsPolygon& shape);
};

class FsEllipsePropEditor : public FsShapePropEditor {
public:
    FsEllipsePropEditor(wxWindow* parent, const wxPoint& position, FsEllipse& shape);
};

class FsEllipsoidPropEditor : public FsEllipsePropEditor {
public:
    FsEllipsoidPropEditor(wxWindow* parent, const wxPoint& position, FsEllipsoid& shape);
};

class FsTruncatedEllipsoidZXPropEditor : public FsEllipsoidPropEditor {
public:
    FsTruncatedEllipsoidZXPropEditor(wxWindow* parent, const wxPoint& position, FsTruncatedEllipsoidZX& shape);
};

class FsTruncatedEllipsoidYPropEditor : public FsEllipsoidPropEditor {
public:
    FsTruncatedEllipsoidYPropEditor(wxWindow* parent, const wxPoint& position, FsTruncatedEllipsoidY& shape);
};

class FsPathPropEditor : public FsShapePropEditor {
public:
    FsPathPropEditor(wxWindow* parent, const wxPoint& position, FsPath& shape);
};

class FsArcPropEditor : public FsShapePropEditor {
public:
    FsArcPropEditor(wxWindow* parent, const wxPoint& position, FsArc& shape);
};
