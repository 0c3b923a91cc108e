#include "projecttree.h"

using testing::ElementsAre;

namespace {

class Library : public Design {
    KT_DECLARE_CLASS(Library)
};
KT_IMPLEMENT_CLASS(Library, Design)

class NodeTypes : public ProjectTree {
protected:
    bool Register(const ktClassInfo* nodeClass, const char* blockType, const char* name, const char* suffix) {
        const ktClassInfo* const none[] = {nullptr};
        return types.AddNode(std::make_unique<ktMetaData>(nodeClass, none, nullptr, nullptr, TBlockSig{blockType, 1, 0},
                                                          name, kGroupsChildrenByType, suffix));
    }

    ktMetaDataTable& types = manager.getMetaDataTable();
};

TEST_F(NodeTypes, TheFirstRegistrationWins) {
    EXPECT_FALSE(Register(Part::getStaticClassInfo(), "again", "Again", ""));
    EXPECT_EQ(lines.warnings, "registration of duplicate node:\n\"Part\"\nignored\n");

    EXPECT_TRUE(Register(Library::getStaticClassInfo(), "oldpart", "Library", "bbl"));
    EXPECT_EQ(types.FindMetaDataByBlockType("oldpart"), types.FindMetaDataByClass("Part"));
    EXPECT_EQ(types.FindMetaDataByBlockType("PART"), nullptr);
    EXPECT_EQ(types.FindMetaDataBySuffix("BBL"), types.FindMetaDataByName("Library"));
    EXPECT_EQ(types.FindMetaDataFlags(Library::getStaticClassInfo()), kGroupsChildrenByType);
}

TEST_F(NodeTypes, ParentsCountWithTheirDescendantsExceptTheManager) {
    List<const char*> belowLibrary, belowManager;
    types.FindChildNames(Library::getStaticClassInfo(), belowLibrary);
    types.FindChildNames(ktProjectManager::getStaticClassInfo(), belowManager);
    EXPECT_THAT(std::vector<std::string>(belowLibrary.begin(), belowLibrary.end()), ElementsAre("Part", "Variables"));
    EXPECT_THAT(std::vector<std::string>(belowManager.begin(), belowManager.end()), ElementsAre("Design"));

    List<const ktClassInfo*> classes;
    EXPECT_TRUE(types.FindChildren(Part::getStaticClassInfo(), classes));
    EXPECT_FALSE(types.FindChildren(Part::getStaticClassInfo(), classes));

    Register(Library::getStaticClassInfo(), "library", "Library", "");
    EXPECT_TRUE(manager.CanContainItem({"library", 1, 0}));
}

TEST_F(NodeTypes, GiveTheFileDialogsTheirFilters) {
    Register(Library::getStaticClassInfo(), "library", "BB Library", "bbl");
    const KTString filters = manager.getProjectWildcard(false);
    EXPECT_EQ(filters, "Design files (*.prj)|*.prj|BB Library files (*.bbl)|*.bbl");
    EXPECT_EQ(manager.getProjectWildcard(true),
              "All application files (*.prj;*.bbl)|*.prj;*.bbl|" + filters + "|All files (*.*)|*.*");
    EXPECT_EQ(ktFindExtensionForFilterIndex(1, filters), "bbl");
    EXPECT_EQ(ktFindExtensionForFilterIndex(2, filters), "");
    EXPECT_EQ(Design().getWildcard(), "Design files (*.prj)|*.prj");

    types.Clear();
    EXPECT_EQ(manager.getProjectWildcard(false), "");
    EXPECT_EQ(Design().getDefaultExtension(), "txt");
}

TEST(NodeDescriptors, LeaveTheirListWhereverTheyStand) {
    struct Descriptor : ktProjectNodeInfoClass {
        void GetInfo(ktProjectNodeInfo&) override {}
    };
    Descriptor first, last;
    first.Register();
    {
        Descriptor middle, unregistered;
        middle.Register();
        last.Register();
        last.Register();
    }
    ASSERT_EQ(ktProjectNodeInfoClass::TheInfoList, &last);
    EXPECT_EQ(last.getNext(), &first);
}

}  // namespace
