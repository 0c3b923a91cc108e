#pragma once

class uiAppPlacedObject;

/// Puts a view into the canvas layer that its window now has for its object, at the object's place in the document's
/// order. If the view was selected, nothing is afterwards.
void uiMoveToItsCanvasLayer(uiAppPlacedObject& view);
