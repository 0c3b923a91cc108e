#pragma once

// The canvas views of a circuit's objects, as the windows that show a circuit need them. Each view's getPrjObject is
// its VqElement or VqAttachment.

class UICObjectEditor;
class uiCanvas;

/// Pairs every class of circuit object with its view in the view factory. May be called again.
void VqRegisterViews();
/// Makes the editor, which stays the caller's, that of all those views on the canvas.
void VqAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor);
