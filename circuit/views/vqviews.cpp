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

const uiViewPair kViews[] = {
    uiPair<VqLink, uiVqLink>(),
    uiPair<VqWire, uiVqWire>(),
    uiPair<VqGeneralJoin, uiVqGeneralJoin>(),
    uiPair<VqFacet, uiVqFacet>(),
    uiPair<VqPowerSplitter, uiVqPowerSplitter>(),
    uiPair<VqPowerCoupler, uiVqPowerCoupler>(),
    uiPair<VqWGSection, uiVqWGSection>(),
    uiPair<VqDispWGSection, uiVqDispWGSection>(),
    uiPair<VqGainWGSection, uiVqGainWGSection>(),
    uiPair<VqEAModulator, uiVqEAModulator>(),
    uiPair<VqSimpleModulator, uiVqSimpleModulator>(),
    uiPair<VqTaperSection, uiVqTaperSection>(),
    uiPair<VqGainTaperSection, uiVqGainTaperSection>(),
    uiPair<VqTaperEAModulator, uiVqTaperEAModulator>(),
    uiPair<VqYJunction, uiVqYJunction>(),
    uiPair<VqDireCoupler, uiVqDireCoupler>(),
    uiPair<VqWGCross, uiVqWGCross>(),
    uiPair<VqMZI, uiVqMZI>(),
    uiPair<VqFIRSection, uiVqFIRSection>(),
    uiPair<VqOptoSource, uiVqOptoSource>(),
    uiPair<VqCurrDrive, uiVqCurrDrive>(),
    uiPair<VqVoltDrive, uiVqVoltDrive>(),
    uiPair<VqMonitor, uiVqMonitor>(),
    uiPair<VqDeviceRef, uiVqDeviceRef>(),
    uiPair<VqBBRef, uiVqBBRef>(),
};

}  // namespace

void VqRegisterViews() {
    uiObjectFactory::Get().Register(kViews);
}

void VqAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor) {
    for (const uiViewPair& each : kViews) canvas.AssociateEditor(editor, each.view);
}
