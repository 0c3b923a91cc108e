#include <regex>

#include "circuit.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/sections/vqgainwgsection.h"
#include "common/commands/ktcommandelt.h"
#include "wx/tdtw/instruments/instrumentkinds.h"

namespace {

/// A gain section, a drive, a monitor and a source, with every kind of instrument and of signal element in their lists.
/// All that can be set there, and of what they always have, is changed, parameters to formulas.
class RunMembers : public Circuit {
protected:
    static constexpr std::size_t kAll = 99;

    RunMembers() {
        Do("d.addgainwgsection(1,0,0); d.addcurrdrive(1,1,1); d.addmonitor(1,1,2); d.addoptosource(1,1,1)");
        FillLists();
        ForEachSetting([&, count = 0](const std::string& path, const KTCommandElt& setting) mutable {
            const std::string number = std::to_string(++count);
            if (setting.IsKindOf(kTypeDoubleParameter))
                Do(path + "=w/" + number);
            else if (setting.IsKindOf(kTypeIntParameter))
                Do(path + "=80*w+" + number);
            else if (setting.IsKindOf(kTypeCharArray))
                Do(path + "=\"ring (" + number + ", é) // \\\\\"");
            else if (!FailureOf(path + "=2").empty())
                Do(path + "=1");
        });
    }

    void FillLists() {
        for (const auto& [list, elements, kinds] : lists_)
            for (int position = 1; const std::string& kind : kinds)
                Do(list + ".insert(" + kind + "," + std::to_string(position++) + ")");
    }
    void DeleteFirst(std::size_t count) {
        for (const KindList& each : lists_)
            for (std::size_t i = 0; i < std::min(count, each.kinds.size()); ++i) Do(each.list + ".delete(1)");
    }

    void ForEachSetting(auto visit) {
        const auto visitSettingsOf = [&](const std::string& path) {
            List<KTCommandElt> members;
            At<KTObject>(path).getChildList(members);
            for (const KTCommandElt& member : members)
                if (!member.IsReadOnly() && member.getNdims() == 0 && !member.IsKindOf(kTypeFunction) &&
                    member.getName() != "nelt" && member.getName() != "srctype")
                    visit(path + "." + member.getName().Str(), member);
        };
        for (const auto& [list, elements, kinds] : lists_)
            for (int position = 1; position <= std::ssize(kinds); ++position)
                visitSettingsOf(list + elements + "[" + std::to_string(position) + "]");
        for (const char* contact : {"voltinst", "currinst", "junciinst"})
            visitSettingsOf(std::string("d.objects[1].contacts[1].") + contact);
        for (const char* part : {"2].elecsig", "2].currinst", "2].voltinst", "4].optosig.powersignal",
                                 "4].optosig.lambdasignal", "4].powerinst", "4].lambdainst"})
            visitSettingsOf(std::string("d.objects[") + part);
    }

    /// Formulas as such.
    std::string Settings() {
        std::string text;
        ForEachSetting([&](const std::string& path, const KTCommandElt&) { text += path + "=" + Do(path) + "\n"; });
        return text;
    }

private:
    static std::vector<std::string> Keywords(InstrumentKind::Home home) {
        std::vector<std::string> keywords;
        for (const InstrumentKind* kind : GetInstrumentKinds(home)) keywords.emplace_back(kind->keyword);
        return keywords;
    }

    /// From how a statement may insert: "insert=(RAMP=TDramp|...)".
    static std::vector<std::string> SignalKeywords() {
        TDsignal signal;
        List<KTCommandElt> members;
        signal.getChildList(members, true);
        const std::string rule =
            std::ranges::find(members, "sigeltlist", &KTCommandElt::getName)->getInsertFnName().Str();
        static const std::regex kKeyword("[(|](\\w+)=");
        std::vector<std::string> keywords;
        for (std::sregex_iterator at(rule.begin(), rule.end(), kKeyword), end; at != end; ++at)
            keywords.push_back(at->str(1));
        return keywords;
    }

    struct KindList {
        std::string list, elements;
        std::vector<std::string> kinds;
    };
    const std::vector<KindList> lists_{
        {"d.objects[1].instrumentlist", ".list", Keywords(InstrumentKind::Home::kSection)},
        {"d.objects[2].elecsig", ".sigeltlist", SignalKeywords()},
        {"d.objects[3].instrumentlist", ".list", Keywords(InstrumentKind::Home::kMonitor)},
        {"d.objects[4].optosig.lambdasignal", ".sigeltlist", SignalKeywords()},
    };
};

TEST_F(RunMembers, KeepEverySettingAndFormulaWhenPastedAndUndone) {
    const std::string settings = Settings();
    Do("d.copyobjects(1,2,3,4)");
    Edit("d.removeobject(1)");
    Undo();
    EXPECT_EQ(Settings(), settings);

    Do("p.addsubnode(VqDevice,D); Ref& c = p.findnode(D); Ref& d = c.vqdevice; d.paste()");
    EXPECT_EQ(Settings(), settings);
}

TEST_F(RunMembers, KeepEverySettingAndFormulaInFiles) {
    Do("d.objects[4].optosig.lambdasignal.sigeltlist[1].usef1=0");
    Do("d.objects[3].instrumentlist.list[1].modeindex=0");  // a run sets it
    const std::string settings = Settings(), record = Record();
    SaveAndReopen();
    NameCircuit();
    EXPECT_EQ(Settings(), settings);
    EXPECT_EQ(Record(), record);
    EXPECT_EQ(lines.warnings, "");

    const double width = Object<VqElecDrive>(2).elecsig.GetTotalWidth();
    Do("p.findnode(V).setvariable(w,0.5)");
    EXPECT_DOUBLE_EQ(Object<VqElecDrive>(2).elecsig.GetTotalWidth(), 2 * width);
}

/// They refuse what has a newer version, and keep its text. What holds numbers only has the version of before.
TEST_F(RunMembers, OnlyThoseWithFormulasAreWrittenInAFormatThatOlderProgramsLeaveAlone) {
    const std::pair<std::string, std::string> formats[] = {{"<tdsignal(1.1)>", "<tdsignal(1.0)>"},
                                                           {"<instrument_list(1.3)>", "<instrument_list(1.2)>"},
                                                           {"<VqContact(1.2)>", "<VqContact(1.1)>"}};
    for (const auto& [withFormulas, plain] : formats) EXPECT_THAT(Record(), HasSubstr(withFormulas));
    ForEachSetting([&](const std::string& path, const KTCommandElt& setting) {
        if (setting.IsKindOf(kTypeDoubleParameter)) Do(path + "=0.125");
        if (setting.IsKindOf(kTypeIntParameter)) Do(path + "=17");
    });
    for (const auto& [withFormulas, plain] : formats)
        EXPECT_THAT(Record(), testing::AllOf(HasSubstr(plain), testing::Not(HasSubstr(withFormulas))));
}

TEST_F(RunMembers, ASheetSendsEverySettingThatDiffersAlsoInListsOfOtherKinds) {
    const std::string settings = Settings();
    ktCopyMap map;
    const auto section = ktCopyOf(Object<VqGainWGSection>(1), map);
    const auto drive = ktCopyOf(Object<VqElecDrive>(2), map);
    const auto monitor = ktCopyOf(Object<VqMonitor>(3), map);
    const auto source = ktCopyOf(Object<VqOptoSource>(4), map);
    const auto sendAll = [&] {
        Edit((Object<VqObject>(1).GetChangeScript(*section, map) + Object<VqObject>(2).GetChangeScript(*drive, map) +
              Object<VqObject>(3).GetChangeScript(*monitor, map) + Object<VqObject>(4).GetChangeScript(*source, map))
                 .Str());
    };
    DeleteFirst(1);
    sendAll();
    EXPECT_EQ(Settings(), settings);

    DeleteFirst(kAll);
    FillLists();
    EXPECT_NE(Settings(), settings);
    sendAll();
    EXPECT_EQ(Settings(), settings);
}

TEST(InstrumentKinds, HoldEveryClassOfInstruments) {
    for (const ktClassInfo* each : ktAllClasses()) {
        if (!each->IsKindOf(Instrument::getStaticClassInfo()) || !each->GetConstructor()) continue;
        const auto created = ktDowncast<Instrument>(each->CreateObject());
        EXPECT_EQ(created->GetKind().classInfo(), each) << each->name;
    }
}

}  // namespace
