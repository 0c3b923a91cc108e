/*
 * Turns the printed replies of statements into text, numbers and objects for tests. Most helpers
 * go through Do, which calls the derived class's Execute and throws on failure, while Element asks
 * the command object directly for a published path. The project helpers rely on the name `p`,
 * which AddProject or Open must have bound.
 */
#include "support/statementrunner.h"

#include <sstream>

#include "common/numbers/ktnumeric.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

const std::filesystem::path& SourceFolder() {
    static const std::filesystem::path folder = KT_SOURCE_FOLDER;
    return folder;
}

// The folder is declared before workingFolder_, so it is constructed by the time its path is used
// here.
StatementRunner::StatementRunner() : workingFolder_(folder.Path().string()) {
    std::filesystem::copy_file(SourceFolder() / "examples/materials.mat", folder.File("materials.mat"));
}

void StatementRunner::AddProject() {
    Do("app.addsubnode(vqEditorProject,P); Ref& p = app.subnodes[1]");
}

ktCommandObject& StatementRunner::Commands() {
    return *ktAppBase::getCommandObj();
}

std::string StatementRunner::Do(const std::string& statements) {
    const auto [printed, failure] = Execute(statements);
    if (!failure.empty()) throw std::runtime_error(statements + "\nfailed: " + failure + lines.warnings);
    return std::string(Trimmed(printed));
}

Complex StatementRunner::ComplexNumber(const std::string& statements) {
    const std::string reply = Do(statements);
    Complex number;
    if (!ktStringToNumber(KTString(reply), number)) throw std::runtime_error(statements + "\ngave no number: " + reply);
    return number;
}

double StatementRunner::Number(const std::string& statements) {
    // An imaginary part is dropped without an error; ComplexNumber keeps it.
    return ComplexNumber(statements).real();
}

KTCommandElt StatementRunner::Element(const std::string& path) {
    KTCommandElt element = Commands().getPublishedElt(path.c_str());
    if (error) throw std::runtime_error(path + ": " + TakeError());
    return element;
}

std::vector<double> StatementRunner::Numbers(const std::string& path) {
    std::vector<double> numbers;
    std::istringstream reply(Do(path));
    // One element a line, each behind its name.
    for (std::string line; std::getline(reply, line);) {
        double number = 0;
        // Takes what follows the last blank or tab, so "a[1] 2.5" gives 2.5. A line without blanks
        // is parsed whole, because npos + 1 wraps to 0.
        if (!ktStringToNumber(KTString(line.substr(line.find_last_of(" \t") + 1)), number))
            throw std::runtime_error(path + " gave no number: " + line);
        numbers.push_back(number);
    }
    return numbers;
}

std::string StatementRunner::Saved() {
    Do("p.savetofile(p.prj)");
    const std::string text = folder.Read("p.prj");
    // The marker is five characters long, so the result starts on the line after the first "end".
    return text.substr(text.find("\nend\n") + 5);
}

void StatementRunner::Open() {
    // Closing the projects also closes the one that `p` named, so the name is bound again to the
    // first subnode.
    Do("app.closeall(); app.openproject(p.prj); Ref& p = app.subnodes[1]");
}

void StatementRunner::SaveAndReopen() {
    Saved();
    Open();
}
