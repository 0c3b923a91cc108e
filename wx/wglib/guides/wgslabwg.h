#pragma once

#include "wx/wglib/guides/textblockholder.h"
#include "wx/wglib/guides/wgbcpars.h"
#include "wx/wglib/guides/wgrefs.h"
#include "wx/wglib/guides/wgregion.h"

class KTCommandArgList;

/// A stack of layers from the bottom up: a slab node's document, the slab of a slice, the slab solver's input.
class wgSlabWG : public ktNodeObject {
    KT_DECLARE_CLASS(wgSlabWG)
public:
    void SetMaterbase(Materbase* database) { materbase = database; }
    /// Evaluates every layer; the temperature counts unless the slab has its own. For the centre see
    /// WGuide::dispersionCentre.
    void SetWavelength(double wavelength, Materbase* database, double temperature = kTemperatureNotSet,
                       double dispersionCentre = 0);

    double GetThickness() const;
    /// Of a wgCheckSumKind.
    CheckSum getCheckSum(int kind) const;
    /// False, with the reason in `error`, when an expression cannot be evaluated.
    bool CheckFormulas(TextView owner) const;

    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override;
    /// A clone whose expressions are re-created in `ns`.
    wgRef<wgSlabWG> NewCopy(ktNameSpace* ns) const;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    List<wgLayer> layers;
    wgBCpars botbc{wgBCpars::kMetal};  ///< beside layer 1
    wgBCpars topbc{wgBCpars::kMetal};
    ktParameter<double> temp = kTemperatureNotSet;
    double lambda = 0;  ///< um; as set last
    double k0 = 0;      ///< 1/um
    wgMaterbaseRef materbase;
    TextBlockHolder kept;

protected:
    void OnPublish() override;

private:
    void InsertLayerCommand(int position);
    void CopyLayersCommand(const KTCommandArgList& call);
    void DeleteLayersCommand(const KTCommandArgList& call);
    void PasteLayersCommand(int position);
};

using wgSlabRef = wgRef<wgSlabWG>;
