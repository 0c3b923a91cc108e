#pragma once

#include "common/files/textblock.h"
#include "ui/nodes/textnode.h"

/// A script of statements or in Python, with its parameters. The program supplies its view; see ktScriptFrame.
class ktScriptNode : public ktTextNode {
    KT_DECLARE_CLASS(ktScriptNode)
public:
    static constexpr TBlockSig tbSig{"scriptTB", 1, 0};

    /// A ktCommandObject::ScriptLanguage; any other number is refused when the script is run.
    int getLanguage() const { return language_; }
    const List<KTString>& getParameters() const { return parameters_; }
    void AppendParameter(const KTString& parameter);
    void ClearParameters();

    /// Does nothing while an error is pending. The script may delete this node.
    void RunScript();

    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

protected:
    void OnPublish() override;

private:
    void ReadLanguage(TextBlock& block);
    void ReadParameters(TextBlock& block);

    List<KTString> parameters_;
    int language_ = 0;
};
