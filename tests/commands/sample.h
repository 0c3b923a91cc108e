#pragma once

#include "common/commands/ktcommand.h"
#include "common/files/textblock.h"
#include "common/parameters/ktnamespace.h"
#include "common/parameters/ktparameter.h"

class Ridge : public KTObject {
    KT_DECLARE_CLASS(Ridge)
public:
    void Write(TextBlock& block) const;
    void Read(TextBlock& block);

    ktParameter<double> width = 1.0;
    KTString label;
    std::unique_ptr<KTObject> coating = std::make_unique<KTObject>();

protected:
    void OnPublish() override;
};

/// Publishes a member of every kind.
class Chip : public KTObject {
    KT_DECLARE_CLASS(Chip)
public:
    Chip();

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;
    void OnGetParam(const char* name) override { lastRead = name; }

    ktNameSpace variables;
    int count = 3;
    double length = 0.5;
    char code[4] = "ab";
    List<double> gains = {0.1, 2.5};
    Array1d<int> orders{0, {7, 8}};
    Array2d<int> grid{1, 2, 0, 1};
    std::vector<std::unique_ptr<Ridge>> ridges;
    Ridge substrate;
    KTString lastAssignment;
    KTString lastRead;

protected:
    void OnPublish() override;

private:
    Ridge* Add(const char* className);
    double Scale(double x, std::optional<int> factor) const { return x * factor.value_or(2); }
};

/// An interpreter whose top-level object is a chip called "app".
class Console : public KTCommandBase {
public:
    KTObject* FindInApp(const char* name) override { return IsKeyword(name) ? &chip : nullptr; }
    bool IsKeyword(const char* name) override { return TextView(name) == "app"; }
    bool OnParseCommand(const char* statement, const char* output, int phase) override;

    /// What the statements print; the first that fails adds "!" and its message, and is the last.
    std::string Run(const std::string& text);

    Chip chip;
    /// "phase<statement>" for each call of OnParseCommand in the last Run.
    std::string phases;

private:
    std::string printed_;
};
