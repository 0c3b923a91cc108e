#pragma once

class ktAppPlacedObject;
class ktDevice;

/// For a command: refuses the index of an object layer on which the object cannot lie, and is false then.
/// Without a document there is no layer.
bool ktCheckObjectLayer(const ktDevice* document, const ktAppPlacedObject& object, int index);
