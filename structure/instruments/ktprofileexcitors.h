#pragma once

#include "structure/instruments/ktbeamyparameters.h"
#include "structure/instruments/ktexcitor.h"
#include "structure/instruments/modesettings.h"

/// An excitor that launches a field with a transverse profile.
class ktProfileExcitor : public ktExcitor {
    KT_DECLARE_CLASS(ktProfileExcitor)
protected:
    using ktExcitor::ktExcitor;

    /// All classes went through the same forms, under different version numbers. `currentSince` is the first minor
    /// version that has the current one.
    static Form GetForm(int minor, int currentSince);
};

/// A line in the plan, over a range of heights.
class ktProfileExcitorZX : public ktProfileExcitor {
    KT_DECLARE_CLASS(ktProfileExcitorZX)
public:
    int GetPolarisation() const { return polarisation; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadProfile(in, {}); }

    int polarisation = kTELike;

protected:
    ktProfileExcitorZX() : ktProfileExcitor(Footprint::kLine, Height::kRange) {}

    bool ReadProfile(TextBlock& in, Form form);
    void OnPublish() override;
};

/// Launches a mode of the guide that it crosses.
class ktModeExcitorZX : public ktProfileExcitorZX {
    KT_DECLARE_CLASS(ktModeExcitorZX)
public:
    ktModeExcitorZX();

    const char* GetTypeName() const override { return "mode excitor"; }
    void SetImportFile(const KTString& path);

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    int GetVersionMajor() const override { return 2; }
    int GetVersionMinor() const override { return 6; }
    bool AcceptsVersion(int major, int minor) const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktModeSettings mode;

protected:
    void OnPublish() override;

private:
    bool ReadBeforeWaveLines(TextBlock& in);
    void SpanWholeDevice();
};

class ktPlaneExcitorZX : public ktProfileExcitorZX {
    KT_DECLARE_CLASS(ktPlaneExcitorZX)
public:
    const char* GetTypeName() const override { return "plane wave excitor"; }
    int GetVersionMinor() const override { return 6; }
    bool ReadContent(TextBlock& in) override;
};

class ktGaussianExcitorZX : public ktProfileExcitorZX {
    KT_DECLARE_CLASS(ktGaussianExcitorZX)
public:
    const char* GetTypeName() const override { return "gaussian excitor"; }
    int GetVersionMinor() const override { return 5; }
    bool ReadContent(TextBlock& in) override;
};

/// A horizontal rectangle that launches upwards or downwards.
class ktProfileExcitorY : public ktProfileExcitor {
    KT_DECLARE_CLASS(ktProfileExcitorY)
public:
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadProfile(in, {}); }

    bool upward = true;

protected:
    ktProfileExcitorY() : ktProfileExcitor(Footprint::kRectangle, Height::kSingle) {}

    bool ReadProfile(TextBlock& in, Form form);
    void OnPublish() override;
};

class ktBeamExcitorY : public ktProfileExcitorY {
    KT_DECLARE_CLASS(ktBeamExcitorY)
public:
    ktBeamExcitorY();

    const char* GetTypeName() const override { return "beam excitor"; }
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktBeamYParameters beamParameters;

protected:
    void OnPublish() override;
};
