#include "wx/wglib/effidx/effidxparms.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/fdm/fdmsettings.h"
#include "wx/wglib/fibre/wgsmfengine.h"

void wgRegisterEngines() {
    static constinit bool isDone = false;
    if (std::exchange(isDone, true)) return;

    wgCalcEngines.Register(wgEffIdxEngineInfo());
    wgCalcEngines.Register(wgFDMEngineInfo());
    wgCalcEngines.Register(wgSMFEngineInfo());

    wgCalcEngines.AddAlias("RVGFS", "RGFSVEC");
    wgCalcEngines.AddAlias("RSGFS", "RGFS");
}
