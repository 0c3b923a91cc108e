#pragma once

#include <array>

#include "common/parameters/ktparameter.h"
#include "editor/objects/ktappobject.h"

class MaterB;

/// Names a material of the document's database, with its composition.
class ktMaterialRef : public ktAppObject {
    KT_DECLARE_CLASS(ktMaterialRef)
public:
    const char* GetTypeName() const override { return "material reference"; }
    KTString GetName() const override { return name_; }
    bool HasXParam() const { return hasX_; }
    bool HasYParam() const { return hasY_; }
    const ktParameter<double>& GetXParam() const { return x_; }
    const ktParameter<double>& GetYParam() const { return y_; }

    void SetName(const KTString& name);
    void SetHasXParam(bool has);
    void SetHasYParam(bool has);
    void SetXParam(const ktParameter<double>& x);
    void SetYParam(const ktParameter<double>& y);
    void Clear();
    /// Takes its name and which parameters it has; one that is new here gets the material's default.
    void SetMaterial(const MaterB& material);
    /// Null when the database lacks it.
    const MaterB* FindMaterial(const KTString& name) const;

    bool Matches(const KTString& name, bool hasX, bool hasY, double x, double y) const;
    bool Differs(const ktMaterialRef& other) const;

    bool IsExpressionFree() const override { return x_.IsValue() && y_.IsValue(); }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override { return WriteLines(out, ""); }
    bool ReadContent(TextBlock& in) override;
    /// With the prefix before each name of the comments.
    bool WriteLines(FBuff& out, const KTString& prefix) const;

protected:
    void OnPublish() override;

private:
    struct Lines;

    KTString name_ = "";
    bool hasX_ = false;
    bool hasY_ = false;
    ktParameter<double> x_;
    ktParameter<double> y_;
};

/// A material given by its index, by an index tensor or by name. It is a member of a layer or document, on which it
/// publishes its own members with a prefix before their names.
class ktMaterialSpec : public ktAppObject {
    KT_DECLARE_CLASS(ktMaterialSpec)
public:
    enum Type : int { kIndex = 1, kAnisotropic = 2, kDatabase = 3 };

    explicit ktMaterialSpec(const char* prefix = "");
    /// All but the prefix.
    ktMaterialSpec& operator=(const ktMaterialSpec& other);

    const char* GetTypeName() const override { return "material"; }
    Type GetSpecType() const { return type_; }
    /// Another code is ignored.
    void SetSpecType(int type);
    /// xx, yy, zz, xy, xz, yz.
    std::array<double, 6> GetRixTensor() const;
    /// Of a tensor its largest diagonal element; 0 for a material that cannot tell.
    double GetIndex(double lambda, double temperature) const;
    KTString GetDescription(bool compact) const;
    bool Differs(const ktMaterialSpec& other) const;

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> rix = 1.0;
    ktParameter<double> alpha;  ///< 1/cm
    ktParameter<double> permeability = 1.0;
    ktParameter<double> xx = 1.0, yy = 1.0, zz = 1.0, xy, xz, yz;
    ktMaterialRef material;

protected:
    void OnPublish() override;

private:
    struct Lines;

    const KTString prefix_;
    Type type_ = kIndex;
};
