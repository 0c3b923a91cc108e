#pragma once

// The settings of an instrument, or of an element of a signal, stand once, in a table for its class. They are
// published, copied and compared from there:
//
//     constexpr RunSetting kSettings[] = {
//         {"what", At<&ContactInstrument::what>, "0=V 1=Ilong 2=Ijunc", kReadOnly},
//         {"zfrac", At<&ContactInstrument::zFrac>, "fractional z-position to measure (0<=zFrac<=1)"},
//     };

#include <span>
#include <variant>

#include "common/commands/valuelimits.h"
#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"

struct RunSetting {
    using Address = std::variant<int*, ktParameter<int>*, ktParameter<double>*>;

    const char* name;
    Address (*addressIn)(KTObject& owner);
    const char* help;
    bool readOnly = false;  ///< for statements
    ktLimits limits{};      ///< of what they can assign
};

/// Only for its type.
template <class Owner, class T>
Owner* OwnerOf(T Owner::*member);

/// Where an object keeps that member.
template <auto Member>
RunSetting::Address At(KTObject& object) {
    return &(static_cast<decltype(*OwnerOf(Member))&>(object).*Member);
}

/// The base of instruments and signal elements: all that is done with every setting alike.
class RunConfigured : public KTObject {
public:
    RunConfigured() = default;
    /// False when a setting is a formula.
    bool IsExpressionFree() const;

protected:
    /// Of its class, the bases' included.
    virtual std::span<const RunSetting> GetSettings() const { return {}; }

    void PublishSettings();
    /// Of an object of the same class. Expressions stay such where this one has a name space.
    void CopySettings(const RunConfigured& other);
    bool HasSameSettings(const RunConfigured& other) const;
    /// False when the formula of one has no value, with the reason in `error`.
    bool CheckSettingsEvaluate(const char* ownerName) const;
};
