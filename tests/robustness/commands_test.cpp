#include <set>

#include "robustness/wholeprogram.h"

namespace {

/// What these do is seen elsewhere than in an answer or a saved file: in a window, on a clipboard, in the settings, in
/// a file beside the project. Or they find it done already: no text to clear, fresh ports, a width that is the present
/// one.
bool ActsUnseen(const std::string& command) {
    static const std::set<std::string> kCommands{"alloc",
                                                 "analderivs_setpolishmode",
                                                 "cleartext",
                                                 "clearparlist",
                                                 "copy",
                                                 "copylayers",
                                                 "copyobjects",
                                                 "finishchange",
                                                 "getwdir",
                                                 "initspecindices",
                                                 "refreshcontacts",
                                                 "refreshports",
                                                 "rivexoptions",
                                                 "runscript",
                                                 "savetofile",
                                                 "setangle",
                                                 "setbounds",
                                                 "setcurrelt",
                                                 "setdefaults",
                                                 "setgrowall",
                                                 "setmaterbase",
                                                 "setposition",
                                                 "setpossectionwidth",
                                                 "setrotbounds",
                                                 "setwidth",
                                                 "startchange",
                                                 "unalloc",
                                                 "updateviews"};
    const std::string verb = command.substr(0, 4);
    return verb == "show" || verb == "hide" || verb == "keep" || kCommands.contains(command);
}

class EveryCommand : public WholeProgram {
protected:
    EveryCommand() : texts_(SaveAll()) {}

    /// Calls the command. Whether it answered, or failed, or changed something, which is put back.
    bool SaysOrDoesSomething(const std::string& call) {
        const std::string answer = AnswerTo(call);
        const bool lacksSize = call.find(".setsize(") != call.npos || call.find(".setorigin(") != call.npos;
        if (!lacksSize && answer.find("has nothing that this could change") != answer.npos) vague += call + "\n";
        if (!answer.empty()) return true;
        std::filesystem::current_path(folder.Path());
        if (SaveAll() != texts_) {
            OpenWhole();
            return true;
        }
        return AnswerTo(call + ".objtype").find("could not find") == std::string::npos;  // an object prints nothing
    }

    /// Calls that were refused without naming the argument that is to blame.
    std::string vague;

    struct Command {
        std::string name;  ///< with its class
        std::string path;
        std::size_t numArguments;
    };

    /// Those of every class, inherited ones once, but not the one that ends the program.
    std::vector<Command> Commands() {
        std::vector<Command> commands;
        std::set<std::string> seen{"exit(): exit application"};
        for (const PublishedObject& object : Tree(1))
            for (const PublishedMember& member : object.members)
                if (member.type == kTypeFunction && seen.insert(member.name + member.description).second)
                    commands.push_back({object.object->getClassName() + ("." + member.name),
                                        object.path + "." + member.name, member.ArgumentNames().size()});
        return commands;
    }

private:
    std::vector<std::string> texts_;
};

std::string Repeated(const std::string& argument, std::size_t count) {
    std::string arguments = "(";
    for (std::size_t i = 0; i < count; ++i) arguments += (i > 0 ? "," : "") + argument;
    return arguments + ")";
}

TEST_F(EveryCommand, SaysWhenItDoesNothing) {
    std::string silent;
    const std::vector<Command> commands = Commands();
    std::clog << commands.size() << " commands\n";
    for (const auto& [name, path, count] : commands) {
        std::set<std::string> trials{"()", Repeated("-1", count), Repeated("nowhere", count), Repeated("1e9", count)};
        if (count > 0) trials.insert(Repeated("1", count - 1));
        for (const std::string& arguments : trials)
            if (!SaysOrDoesSomething(path + arguments) && !ActsUnseen(name.substr(name.find('.') + 1)))
                silent += name + arguments + "\n";
    }
    EXPECT_EQ(silent, "");
    EXPECT_EQ(vague, "");
}

}  // namespace
