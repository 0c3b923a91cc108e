#include "ui/projects/ktnodeobject.h"

#include "common/parameters/ktnamespace.h"
#include "projecttree.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Guide : public ktNodeObject {
    KT_DECLARE_CLASS(Guide)
public:
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override {
        const auto& guide = static_cast<const Guide&>(source);
        width = guide.width;
        left.setPtr(guide.left.FindOrCreateCopy(list));
        right.setPtr(guide.right.FindOrCreateCopy(list));
    }

    int width = 0;
    ktBaseRefPtr left, right;
};
KT_IMPLEMENT_CLASS(Guide, ktNodeObject)

Guide& Hold(ktBaseRefPtr& reference, int width) {
    auto* guide = new Guide;
    guide->width = width;
    reference.setPtr(guide);
    return *guide;
}

Guide& Held(const ktBaseRefPtr& reference) {
    return dynamic_cast<Guide&>(*reference.getPtr());
}

using NodeObjects = ProjectTree;

TEST_F(NodeObjects, TheLastReferenceDeletes) {
    static int deleted;
    deleted = 0;
    ktNodeObject::RegisterDeleteNotifier([](ktNodeObject*) { ++deleted; });
    ktBaseRefPtr first, named;
    first.setPtr(&Hold(first, 1));
    ktBaseRefPtr second = first;
    EXPECT_EQ(first.getPtr()->getRefcount(), 2);

    named.setNodeName("../slab");
    first = named;
    EXPECT_STREQ(first.getNodeName(), "../slab");
    EXPECT_EQ(deleted, 0);
    second.setPtr(nullptr);
    EXPECT_EQ(deleted, 1);
    ktNodeObject::RegisterDeleteNotifier(nullptr);

    Guide uncounted;
    ktBaseRefPtr::Unref(&uncounted);
    EXPECT_THAT(TakeError(), HasSubstr("ktBaseRefPtr::Unref"));
}

TEST_F(NodeObjects, ACopySharesDocumentsOfNodesAndACloneNothing) {
    Guide source, copy, clone;
    Hold(source.left, 1).setOwnerNode(&Add("", "design", "P"));
    Hold(source.right, 2);
    copy.CopyFrom(source);
    clone.CloneFrom(source);
    EXPECT_EQ(copy.left.getPtr(), source.left.getPtr());
    EXPECT_NE(copy.right.getPtr(), source.right.getPtr());
    EXPECT_NE(clone.left.getPtr(), source.left.getPtr());
    EXPECT_EQ(Held(clone.left).width, 1);

    ktNodeObject().CopyFrom(source);
    EXPECT_THAT(TakeError(), HasSubstr("ktNodeObject::CloneFrom"));
}

TEST_F(NodeObjects, ACloneKeepsSharingAndCycles) {
    Guide source, clone;
    Guide& a = Hold(source.left, 1);
    source.right.setPtr(&Hold(a.left, 2));
    Held(a.left).left.setPtr(&a);

    clone.CloneFrom(source);
    Guide& newA = Held(clone.left);
    EXPECT_NE(&newA, &a);
    EXPECT_EQ(newA.left.getPtr(), clone.right.getPtr());
    EXPECT_EQ(Held(newA.left).left.getPtr(), &newA);
    for (Guide* guide : {&a, &newA}) guide->left.setPtr(nullptr);  // counts cannot free a cycle
}

TEST_F(NodeObjects, AReferenceCopiesIntoItsObjectOnlyWhenItIsAlone) {
    Guide source;
    source.width = 5;
    ktBaseRefPtr reference;
    Guide& original = Hold(reference, 1);
    reference.CopyFrom(source, nullptr, true);
    EXPECT_EQ(reference.getPtr(), &original);

    const ktBaseRefPtr other = reference;
    source.width = 6;
    reference.CopyFrom(source, nullptr, true);
    EXPECT_EQ(Held(reference).width, 6);
    EXPECT_EQ(original.width, 5);
    EXPECT_EQ(original.getRefcount(), 1);
}

TEST_F(NodeObjects, EventsOfPartsReachTheDocumentAndItsNode) {
    Open(DesignBlock(PartBlock("a")));
    Guide document, part;
    document.setOwnerNode(&At("P/a"));
    At("P/a").SetupAppObj(nullptr, &document.getEventNode());
    document.ListenAndDelegate(&part);
    EXPECT_EQ(part.GetNameSpace(), At("P").GetNameSpace());
    const EventSpy ofDocument(document.getEventNode()), ofPart(part.getEventNode());

    part.GetNameSpace()->GetEventSource().RaiseEvent(KTEVT_NAME_SPACE_VARIABLE_CHANGED);
    EXPECT_THAT(ofDocument.ids, ElementsAre(KTEVT_NAME_SPACE_VARIABLE_CHANGED));
    EXPECT_THAT(ofPart.ids, ElementsAre());

    RaisePropChanged(part.getEventNode());
    EXPECT_TRUE(At<ktProject>("P").getDirty());
}

TEST_F(NodeObjects, ADocumentThatOutlivesItsNodeForgetsIt) {
    Open(DesignBlock(PartBlock("a") + PartBlock("b")));
    Guide document;
    document.setOwnerNode(&At("P/a"));
    EXPECT_EQ(getProjNodeNameFromObject(&document, &At("P/b")), "../a");
    EXPECT_EQ(document.getProjectFilename(), folder.File("p.prj"));

    At("P/a").Delete();
    EXPECT_EQ(document.getOwnerNode(), nullptr);
    EXPECT_EQ(getProjNodeNameFromObject(&document, &At("P/b")), "");
}

}  // namespace
