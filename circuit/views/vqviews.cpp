#include "circuit/views/vqviews.h"

#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdeviceref.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/elements/vqwire.h"
#include "circuit/joins/vqfacet.h"
#include "circuit/joins/vqpowercoupler.h"
#include "circuit/joins/vqpowersplitter.h"
#include "circuit/passives/vqdirecoupler.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/passives/vqmzi.h"
#include "circuit/passives/vqwgcross.h"
#include "circuit/passives/vqyjunction.h"
#include "circuit/sections/vqdispwgsection.h"
#include "circuit/sections/vqmodulators.h"
#include "circuit/views/connectionviews.h"
#include "circuit/views/joinviews.h"
#include "circuit/views/referenceviews.h"
#include "circuit/views/sectionviews.h"
#include "circuit/views/terminalviews.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/uicanvas.h"

namespace {

struct Pairing {
    const ktClassInfo* model;
    const ktClassInfo* view;
};

template <class Model, class View>
Pairing Pair() {
    return {Model::getStaticClassInfo(), View::getStaticClassInfo()};
}

const Pairing kPairings[] = {
    Pair<VqLink, uiVqLink>(),
    Pair<VqWire, uiVqWire>(),
    Pair<VqGeneralJoin, uiVqGeneralJoin>(),
    Pair<VqFacet, uiVqFacet>(),
    Pair<VqPowerSplitter, uiVqPowerSplitter>(),
    Pair<VqPowerCoupler, uiVqPowerCoupler>(),
    Pair<VqWGSection, uiVqWGSection>(),
    Pair<VqDispWGSection, uiVqDispWGSection>(),
    Pair<VqGainWGSection, uiVqGainWGSection>(),
    Pair<VqEAModulator, uiVqEAModulator>(),
    Pair<VqSimpleModulator, uiVqSimpleModulator>(),
    Pair<VqTaperSection, uiVqTaperSection>(),
    Pair<VqGainTaperSection, uiVqGainTaperSection>(),
    Pair<VqTaperEAModulator, uiVqTaperEAModulator>(),
    Pair<VqYJunction, uiVqYJunction>(),
    Pair<VqDireCoupler, uiVqDireCoupler>(),
    Pair<VqWGCross, uiVqWGCross>(),
    Pair<VqMZI, uiVqMZI>(),
    Pair<VqFIRSection, uiVqFIRSection>(),
    Pair<VqOptoSource, uiVqOptoSource>(),
    Pair<VqCurrDrive, uiVqCurrDrive>(),
    Pair<VqVoltDrive, uiVqVoltDrive>(),
    Pair<VqMonitor, uiVqMonitor>(),
    Pair<VqDeviceRef, uiVqDeviceRef>(),
    Pair<VqBBRef, uiVqBBRef>(),
};

}  // namespace

void VqRegisterViews() {
    for (const auto& [model, view] : kPairings) uiObjectFactory::Get().Register(model, view);
}

void VqAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor) {
    for (const Pairing& each : kPairings) canvas.AssociateEditor(editor, each.view);
}
