/*
 * Checks lookup and listing of what a KTObject publishes. Chip and Ridge supply the members, and
 * the order of the calls in their OnPublish decides both the listing and which of two equal names
 * is found. A path goes to getPublishedElt, and the KTCommandElt that comes back is read, assigned
 * or asked for its data.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ktnr/matrices/ktmatrix.h"
#include "sample.h"
#include "support/errors.h"

namespace {

TEST(Publishing, ListsMembersInOrderWithThoseOfAnUnnamedSubObject) {
    Chip chip;
    List<KTCommandElt> members;
    chip.getChildList(members, true);
    std::string names;
    for (const KTCommandElt& member : members) names += member.getName().Str() + " ";
    EXPECT_THAT(names, testing::StartsWith("objtype count length fixed code gains orders grid ridges frozen self "
                                           "objtype width label coating getcoating width add "));
    // Positions count from 1: 1 is objtype, 9 is ridges and 13 is the substrate's width, whose
    // parent is the substrate.
    EXPECT_TRUE(members[1].IsReadOnly());
    EXPECT_EQ(members[9].getInsertFnName(), "add");
    EXPECT_EQ(members[13].getParent(), &chip.substrate);
}

TEST(Publishing, FindsTheFirstOfAName) {
    Chip chip;
    EXPECT_EQ(chip.getPublishedElt("width").getScalarPtr(), &chip.substrate.width);
    EXPECT_EQ(chip.getPublishedElt("").getObject(), &chip);
    EXPECT_TRUE(chip.getPublishedElt("nothing").IsEmpty());
    EXPECT_EQ(chip.getPublishedElt("self.length").getPublisherData(), &chip.count);
    EXPECT_FALSE(chip.getPublishedElt("objtype").SetVal("other"));
}

TEST(Publishing, AnElementKeepsTheResultItWasFoundIn) {
    // The temporary Chip is gone after this line and the Ridge from make() has no other owner, so
    // the element must keep it alive for SetVal.
    KTCommandElt label = Chip().getPublishedElt("make().label");
    EXPECT_TRUE(label.SetVal("a text too long to be stored within the string"));
}

/// Published the long way, with a function that ends the object's life.
class Mixer : public KTObject {
public:
    Matrix<double> matrix{2, 3};

protected:
    void OnPublish() override {
        static const struct : KTCommandFNClass {
            KTCommandElt& Invoke(KTCommandElt& result, KTCommandArgList& call) const override {
                // The owner dies before the rest of the path is resolved, so width must be found
                // on heir, which call.data points to and which is static.
                delete &call.Owner<Mixer>();
                return result = KTCommandEltRef(*static_cast<KTObject*>(call.data));
            }
        } kClose{};
        static Ridge heir;
        PublishObj("close", kClose, "(): closes", kWritable, &heir);
        PublishObj("matrix", PublishContainerMatrix(matrix), "");
    }
};

TEST(Publishing, AFunctionWithinAPathMayDestroyItsObject) {
    EXPECT_TRUE((new Mixer)->getPublishedElt("close().width").IsKindOf(kTypeDoubleParameter));
}

TEST(Publishing, ReachesTheCellsOfAMatrix) {
    Mixer mixer;
    EXPECT_TRUE(mixer.getPublishedElt("matrix[2][3]").SetVal(4.0));
    EXPECT_EQ(std::as_const(mixer.matrix)[2][3], 4);
    EXPECT_EQ(GetInfoString(mixer.getPublishedElt("matrix")), "matrix     MATRIX<FLOAT>");
}

}  // namespace
