#include "common/parameters/ktnamespace.h"
#include "projecttree.h"

using testing::ElementsAre;

namespace {

/// P(a(b c(d)) v) Q
class Tree : public ProjectTree {
protected:
    Tree() {
        Add("", "design", "P");
        Add("/P", "part", "a");
        Add("/P/a", "part", "b");
        Add("/P/a", "part", "c");
        Add("/P/a/c", "part", "d");
        Add("/P", "ktVariablesNode", "v");
        Add("", "design", "Q");
    }
};

TEST_F(Tree, FindsNodesByPath) {
    const std::pair<const char*, const char*> cases[] = {
        {"c", "/P/a/c"}, {"c/d", "/P/a/c/d"}, {"../v", "/P/v"}, {"/Q", "/Q"}, {"../../Q", "/Q"},
        {"..", ""},      {"c/", ""},          {"x/d", ""},      {"C", ""},    {"../../../Q", ""}};
    for (const auto& [path, found] : cases) EXPECT_EQ(getAbsolutePathName(At("P/a").FindNode(path)), found) << path;

    EXPECT_EQ(manager.FindNode("P/a", &At("P/a")), nullptr);
    EXPECT_EQ(manager.FindNode("P/a", nullptr, ktVariablesNode::getStaticClassInfo()), nullptr);
    EXPECT_EQ(manager.FindNode("P/a", nullptr, ktProjectNode::getStaticClassInfo()), &At("P/a"));
}

TEST_F(Tree, ARelativePathLeadsBackToItsNodeFromEverywhere) {
    const char* const paths[] = {"P", "P/a", "P/a/b", "P/a/c", "P/a/c/d", "P/v", "Q"};
    for (const char* from : paths)
        for (const char* to : paths)
            EXPECT_EQ(At(from).FindNode(getRelativePathName(&At(to), &At(from))), &At(to)) << from << " to " << to;

    EXPECT_EQ(getRelativePathName(&At("P/a/c/d"), &At("P/a/b")), "../c/d");
    EXPECT_EQ(getRelativePathName(&At("P/a"), &At("P/a")), "../a");
    EXPECT_EQ(getSFHandlerName(&At("P/a/b")), "a/b");
    EXPECT_EQ(getSFHandlerName(&At("P")), "");
}

TEST_F(Tree, ACommandNameGoesByPositionOrByAVariable) {
    EXPECT_EQ(getCommandName(&At("P/a/c")), "app.subnodes[1].subnodes[1].subnodes[2]");
    Do("Ref& a = app.findnode(P/a)");
    EXPECT_EQ(getCommandName(&At("P/a/c")), "a.subnodes[2]");

    Part stray;
    EXPECT_EQ(getCommandName(&stray), "");
    stray.setParent(&At("P"));
    EXPECT_EQ(getCommandName(&stray), "");
    EXPECT_THAT(TakeError(), testing::HasSubstr("Code Error"));
}

TEST_F(Tree, FindsThePreviousSibling) {
    const ktProjectNode& last = Add("/P", "part", "last");
    EXPECT_EQ(last.FindPreviousSibling(false), &At("P/v"));
    EXPECT_EQ(last.FindPreviousSibling(true), &At("P/a"));
    EXPECT_EQ(At("P/v").FindPreviousSibling(true), nullptr);
    EXPECT_EQ(manager.FindPreviousSibling(false), nullptr);
}

TEST_F(Tree, RefusesASecondChildOfOneName) {
    auto twin = std::make_unique<Part>();
    twin->setName("a");
    EXPECT_EQ(At("P").AddNode(std::move(twin)), nullptr);
    EXPECT_EQ(TakeError(), "Item with name \"a\" already exists in P\n");
}

TEST_F(Tree, EachProjectHasOneNameSpace) {
    EXPECT_EQ(manager.GetNameSpace(), nullptr);
    ASSERT_NE(At("P").GetNameSpace(), nullptr);
    EXPECT_EQ(At("P/a/c/d").GetNameSpace(), At("P").GetNameSpace());
    EXPECT_NE(At("Q").GetNameSpace(), At("P").GetNameSpace());
}

TEST_F(Tree, AChangeOfADocumentMarksOnlyItsProjectAndRefreshesItsView) {
    for (const char* name : {"P", "Q"}) SetRootProjectDirty(&At(name), false);
    auto document = std::make_unique<ktEventNode>();
    At("P/a/b").SetupAppObj(nullptr, document.get());
    std::vector<void*> subjects;
    EventSpy spy(manager.getEventNode(), [&](ktEvent& event) { subjects.push_back(event.data1); });

    RaisePropChanged(*document);
    EXPECT_THAT(spy.ids, ElementsAre(KTEVT_NODE_MODIFIED, KTEVT_NODE_REFRESH));
    EXPECT_THAT(subjects, ElementsAre(&manager, &At("P/a/b")));
    EXPECT_TRUE(At<ktProject>("P").getDirty());
    EXPECT_FALSE(At<ktProject>("Q").getDirty());

    SetRootProjectDirty(&At("P/a"), false);
    EXPECT_TRUE(At<ktProject>("P").getDirty());
    document.reset();
    EXPECT_EQ(At("P/a/b").getObjEvtNodePtr(), nullptr);
}

TEST_F(Tree, ListenersHearOfARemovalWhileTheNodeIsWhole) {
    const ktProjectNode* doomed = &At("P/a/c/d");
    std::vector<std::string> seen;
    EventSpy spy(manager.getEventNode(), [&](ktEvent& event) {
        if (event.id == KTEVT_NODE_REMOVING && event.data1 == doomed) seen.push_back(doomed->getTypeName().Str());
    });
    manager.RemoveNode(&At("P"), true);
    ASSERT_FALSE(seen.empty());
    EXPECT_EQ(seen.front(), "Part");
}

TEST(TreeWithoutManager, Works) {
    ktProjectNode top;
    ktProjectNode* project = top.AddNode(std::make_unique<Design>());
    auto* variables = static_cast<ktVariablesNode*>(project->AddNode(std::make_unique<ktVariablesNode>()));
    variables->Rename("v");
    variables->AddVariable("x");
    EXPECT_EQ(project->GetNameSpace()->FindVariable("x"), 0);
    EXPECT_TRUE(variables->getRootProject()->getDirty());
    EXPECT_EQ(variables->FindNode("/v"), nullptr);
    EXPECT_FALSE(project->CanEnPaste());
    EXPECT_TRUE(variables->Delete());
}

TEST(NodeNames, MayNotHoldWhatPathsAndStatementsUse) {
    for (const char* name : {"a b", "a.b[1](2)", "µ"}) EXPECT_TRUE(ktIsNodeNameValid(name)) << name;
    for (const char* name : {"", "a=b", "a,b", "a/b", "a\\b", "a\"", "a\n", "<a>", "a;", "a:", "a?", "a|"})
        EXPECT_FALSE(ktIsNodeNameValid(name)) << name;
}

}  // namespace
