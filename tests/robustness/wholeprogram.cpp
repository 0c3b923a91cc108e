/*
 * Gives tests a program whose projects are filled by trying their own add and insert commands, and
 * ways to save, open and compare them. The constructor fills and saves the projects and keeps the
 * files' text, from which OpenWhole restores them. SaveAll and OpenWhole set the list of files
 * that OpenAll opens, so one of them must come first. Run and AnswerTo have calculations aborted
 * at a tick, RunToItsEnd does not, and all three work under an alarm.
 */
#include "robustness/wholeprogram.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <set>
#include <sstream>

#include "common/objects/ktclassinfo.h"
#include "ui/projects/ktproject.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

/// A test that hangs ends with the alarm's signal.
constexpr unsigned kPatience = 100;  // s

}  // namespace

int FromEnvironment(const char* name, int otherwise) {
    // Only an unset variable yields the default; atoi turns text that is no number into 0.
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : otherwise;
}

std::string Difference(const std::vector<std::string>& before, const std::vector<std::string>& after) {
    for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
        std::istringstream first(before[i]), second(after[i]);
        for (std::string a, b, context;;) {
            // Reads both texts in step; same is false when just one of them has ended. The context
            // is the last line with "begin <" before the difference, which tells the block it lies
            // in.
            const bool more = !!std::getline(first, a), same = !!std::getline(second, b) == more;
            if (!same || a != b) return "in " + context + "\n- " + a.substr(0, 300) + "\n+ " + b.substr(0, 300);
            if (!more) break;
            if (a.find("begin <") != a.npos) context = a;
        }
    }
    return before.size() == after.size() ? "" : "another number of projects";
}

WholeProgram::WholeProgram() : usualDisplay_(RunDisplay::Installed()) {
    if (!std::freopen("/dev/null", "r", stdin)) ADD_FAILURE();  // questions are answered at once
    RunDisplay::Install(this);
    Do("app.addsubnode(VqBBLibProject,Library)");
    Fill();
    SaveAll();
    // Keeps the full files, whereas the texts that SaveAll returns lack their first block.
    for (const std::string& file : files_) whole_.emplace_back(file, folder.Read(file));
}

WholeProgram::~WholeProgram() {
    // An exception that passed through Watched would have left its alarm running.
    alarm(0);
    Run("app.closeall()");
    RunDisplay::Install(usualDisplay_);
}

void WholeProgram::OnRunTick() {
    // An error already set is kept, so the abort does not hide it.
    if (stopsRuns_ && !error) error.code = kErrorUserAbort;
}

std::vector<PublishedObject> WholeProgram::Tree(int mostOfOneClass) {
    return PublishedTree(*Commands().FindInApp("app"), "app", mostOfOneClass);
}

void WholeProgram::Fill() {
    std::set<std::string> done;  // commands of classes
    for (bool grows = true; grows;) {
        grows = false;
        for (const PublishedObject& object : Tree(1)) {
            if (object.path == "app") continue;
            for (const PublishedMember& member : object.members) {
                const bool adds = member.name.starts_with("add") || member.name.starts_with("insert");
                if (!adds || member.type != kTypeFunction) continue;
                // Each command is tried once for a class, not once for an object. The set only
                // grows, and the loop ends after a pass that adds nothing to it.
                if (!done.insert(object.object->getClassName() + ("." + member.name)).second) continue;
                Add(object.path, member);
                grows = true;
            }
            if (grows) break;  // the tree has changed
        }
    }
}

/// Calls the command with whatever its description lets one expect.
void WholeProgram::Add(const std::string& path, const PublishedMember& command) {
    std::vector<std::string> kinds = command.Keywords();
    const std::vector<std::string> names = command.ArgumentNames();
    if (names == std::vector<std::string>{"class"})
        for (const ktClassInfo* info : ktAllClasses()) kinds.emplace_back(info->name);
    // Without keywords the command is called four times, with numbers drawn anew each time.
    if (kinds.empty()) kinds.resize(4);
    for (const std::string& kind : kinds) {
        std::string arguments;
        for (std::size_t i = 0; i < names.size(); ++i) {
            if (i > 0) arguments += ",";
            if (i == 0 && !kind.empty())
                arguments += kind;
            else if (names[i].find("name") != names[i].npos)
                arguments += "n" + std::to_string(++numNames_);
            else
                arguments += std::to_string(1 + Below(3));
        }
        // With the names type and pos and the kind RAMP this may run "insert(RAMP,2)". The outcome
        // is ignored, since a guess may well be refused.
        Run(path + "." + command.name + "(" + arguments + ")");
    }
}

std::vector<std::string> WholeProgram::SaveAll() {
    std::vector<std::string> texts;
    files_.clear();
    for (ktProjectNode* node : ktProjectManager::getProjectManager()->getNodes()) {
        const std::string number = std::to_string(files_.size() + 1);
        const auto& project = dynamic_cast<ktProject&>(*node);
        files_.push_back(number + "." + project.getDefaultExtension().Str());
        Do("app.subnodes[" + number + "].savetofile(" + files_.back() + ")");
        const std::string text = folder.Read(files_.back());
        // Cuts behind the first end that has no indent, 5 being the length of the text sought.
        // That block holds the time of saving, which would make any two savings differ.
        texts.push_back(text.substr(text.find("\nend\n") + 5));
    }
    return texts;
}

void WholeProgram::OpenAll() {
    Do("app.closeall()");
    for (const std::string& file : files_) Do("app.openproject(" + file + ")");
}

void WholeProgram::OpenWhole() {
    files_.clear();
    for (const auto& [file, text] : whole_) {
        // Written anew because SaveAll saves under the same kind of names and may have replaced
        // the text.
        folder.Write(file, text);
        files_.push_back(file);
    }
    OpenAll();
}

std::string WholeProgram::Run(const std::string& statement) {
    stopsRuns_ = true;
    std::string failure = RunToItsEnd(statement);
    stopsRuns_ = false;
    return failure;
}

std::string WholeProgram::RunToItsEnd(const std::string& statement) {
    std::string failure;
    Watched(statement, [&] { failure = FailureOf(statement); });
    return failure;
}

std::string WholeProgram::AnswerTo(const std::string& statement) {
    std::string answer;
    stopsRuns_ = true;
    Watched(statement, [&] {
        // Caught inside the call, so that the alarm is cancelled and the flag cleared after a
        // failure too.
        try {
            answer = Do(statement);
        } catch (const std::exception& failure) {
            answer = failure.what();
        }
    });
    stopsRuns_ = false;
    return answer;
}

void WholeProgram::Watched(const std::string& statement, const std::function<void()>& run) {
    // Written and flushed before the run, so that the last line names the statement if the alarm
    // ends the process.
    std::clog << statement.substr(0, 400) << std::endl;
    alarm(kPatience);
    run();
    alarm(0);
    lines.messages.clear();
}
