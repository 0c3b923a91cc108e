#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/containers/list.h"
#include "common/objects/ktchecksum.h"
#include "support/errors.h"

namespace {

using testing::HasSubstr;

class Branch : public KTObject {
    KT_DECLARE_CLASS(Branch)
public:
    explicit Branch(char name = '?', std::vector<KTObject*> children = {}) : name(name), children(children) {}

    char name;
    std::vector<KTObject*> children;

protected:
    void OnDeclareChildren() override {
        for (KTObject* child : children) DeclareChild(*child);
    }
};

class Twig : public Branch {
    KT_DECLARE_CLASS(Twig)
public:
    explicit Twig(char name) : Branch(name) {}
};

// Before its base, and with a second one.
KT_IMPLEMENT_CLASS(Twig, Branch, Updatable)
KT_IMPLEMENT_CLASS(Branch, KTObject)

std::string Visit(KTObject& root, const char* settings) {
    const KTMessage::Visitor note = [](KTMessage& message, KTObject* object) {
        *static_cast<std::string*>(message.data2) += static_cast<Branch*>(object)->name;
    };
    std::string visited;
    root.sendMessage(settings, KTMessage::kCallFunction, reinterpret_cast<void*>(note), &visited);
    return visited;
}

TEST(ClassRecords, CreateObjectsByName) {
    EXPECT_TRUE(ktCreateDynamicObject("Branch")->IsMainType(Branch::getStaticClassInfo()));
    EXPECT_STREQ(ktCreateDynamicObject("Checkable")->getClassName(), "Checkable");
    for (const char* name : {"KTObject", "Twig", "branch", ""}) EXPECT_EQ(ktCreateDynamicObject(name), nullptr) << name;
    EXPECT_EQ(FindClass("Twig"), Twig::getStaticClassInfo());
}

TEST(ClassRecords, KindsFollowBothBases) {
    const Twig twig('t');
    for (const char* kind : {"Twig", "Branch", "Updatable", "Checkable", "KTObject"}) {
        EXPECT_TRUE(twig.IsKindOf(kind)) << kind;
        EXPECT_TRUE(twig.IsKindOf(FindClass(kind))) << kind;
    }
    EXPECT_FALSE(Branch().IsKindOf("Twig"));
    EXPECT_FALSE(Branch().IsKindOf(Checkable::getStaticClassInfo()));
}

TEST(Messages, FollowTheirSettings) {
    Twig x('x'), y('y');
    Branch inner('I', {&x});
    Branch root('R', {&inner, &y});
    const std::pair<const char*, const char*> cases[] = {
        {nullptr, "RIxy"},
        {"SEARCHMODE:2;", "xIyR"},
        {"SEARCHMODE:3", "R"},
        {"RECEIVERS:Twig;SEARCHMODE:2", "xy"},
        {"RECEIVERS:-Twig,*", "RI"},
        {"RECEIVERS:*, -Twig", "RI"},
        {"RECEIVERS:Branch,-Twig", "RIxy"},
        {"RECEIVERS:MAINTYPE(Branch)", "RI"},
        {"RECEIVERS:-Twig", ""},
        {"RECEIVERS:;", "RIxy"},
    };
    for (const auto& [settings, expected] : cases) EXPECT_EQ(Visit(root, settings), expected) << settings;

    for (const char* bad : {"SEARCHMODE:x", "SEARCHMODE:", "SEARCHMODE:4"}) {
        EXPECT_EQ(Visit(root, bad), "");
        EXPECT_THAT(TakeError(), HasSubstr("Code Error"));
    }
}

TEST(Messages, CollectASharedChildOnceAndStopAtACircle) {
    Branch leaf;
    Branch root('R', {&leaf, &leaf});
    List<KTObject*> objects;
    root.sendMessage("", KTMessage::kCollectObjects, &objects);
    EXPECT_THAT(objects, testing::ElementsAre(&root, &leaf));

    leaf.children = {&root};
    Visit(root, "");
    EXPECT_THAT(TakeError(), HasSubstr("KTObject::sendMessage1"));
}

}  // namespace
