/*
 * Makes sure that there is a document and that the index is in range before the document is asked
 * about the object, because the later calls need both.
 */
#include "editor/document/layercheck.h"

#include "common/commands/callchecks.h"
#include "editor/document/ktdevice.h"
#include "editor/layers/ktmasklayer.h"

bool ktCheckObjectLayer(const ktDevice* document, const ktAppPlacedObject& object, int index) {
    const ktLayerList* layers = document ? document->GetObjectLayerList() : nullptr;
    if (!ktCheckIndex("object layer", index, layers ? layers->GetNumLayers() : 0)) return false;
    if (!document->AcceptsObjectLayer(object, index))
        ktRefuseCall(ktFormat("object layer %d is a %s, on which no %s can lie", index,
                              document->GetObjectLayer(index)->GetTypeName(), object.GetTypeName()));
    // Also false when an error was pending before the call.
    return !error;
}
