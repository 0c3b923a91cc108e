#pragma once

#include "structure/instruments/ktinstrument.h"
#include "structure/instruments/modesettings.h"

/// An instrument that records fields.
class ktSensor : public ktInstrument {
    KT_DECLARE_CLASS(ktSensor)
public:
    enum TransformType : int { kDiscreteFourier = 1, kRunningTransform };

    const char* GetTypeName() const override { return "sensor"; }
    KTString GetName() const override { return name; }
    void SetName(const KTString& newName);
    bool IsReferenceSensor() const;

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnPaste(ktDevice& document) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadSensorHeader(in, RecordForm::kCurrent, true); }

    KTString name = "";
    int transformType = kDiscreteFourier;

protected:
    using ktInstrument::ktInstrument;

    bool ReadSensorHeader(TextBlock& in, RecordForm form, bool transformPresent);
    void OnPublish() override;
};

/// A line in the plan, over a range of heights.
class ktSensorZX : public ktSensor {
    KT_DECLARE_CLASS(ktSensorZX)
public:
    ktSensorZX() : ktSensor(Footprint::kLine, Height::kRange) {}

    int GetVersionMinor() const override { return 3; }
    bool ReadContent(TextBlock& in) override;
};

/// Projects the field on the modes of the guide that it crosses. It always lies along x.
class ktModeSensorZX : public ktSensorZX {
    KT_DECLARE_CLASS(ktModeSensorZX)
public:
    ktModeSensorZX();

    const char* GetTypeName() const override { return "mode sensor"; }
    void SetImportFile(const KTString& path);

    bool IsRotatable() const override { return false; }
    bool IsGeometryValid() const override;
    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> wavelength = 1.55;  ///< um
    int polarisation = kTELike;
    ktParameter<int> numModes = 1;
    ktModeSettings mode;

protected:
    ktParameter<double>* GetWavelength() override { return &wavelength; }
    void OnPublish() override;

private:
    bool ReadModeLines(TextBlock& in);
};

/// A horizontal rectangle.
class ktSensorY : public ktSensor {
    KT_DECLARE_CLASS(ktSensorY)
public:
    ktSensorY();

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 3; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool upward = true;

protected:
    void OnPublish() override;
};

/// A box, which may also gather what it takes to work out a mode volume.
class ktBoxSensor : public ktSensor {
    KT_DECLARE_CLASS(ktBoxSensor)
public:
    ktBoxSensor() : ktSensor(Footprint::kRectangle, Height::kRange) {}

    const char* GetTypeName() const override { return "box sensor"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool volEnable = false;
    float volTimeRange = 5;     ///< the last so many percent of the run
    float volRunAvgWgt = 0.1f;  ///< of the running average of the mode's energy, 0 to 1

protected:
    void OnPublish() override;
};
