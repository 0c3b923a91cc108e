#include "circuit.h"
#include "circuit/joins/vqfacet.h"
#include "circuit/joins/vqpowersplitter.h"

namespace {

using Joins = Circuit;

TEST_F(Joins, ARowOfTheRecordIsWhatOneInputSends) {
    Do("Ref& j = d.addgeneraljoin(1,0,0); j.setsmatelt(1,1,0.5,0); j.setsmatelt(2,1,0.7071067811865476,-1)");
    EXPECT_THAT(Record(), HasSubstr("1  { 0.500000000  0.000000000} {0.7071067811865476 -1.000000000} \n"));
    for (const char* outside : {"j.setsmatelt(3,1,1,0)", "j.setsmatelt(1,0,1,0)", "j.setsmatelt(2,2,1,0,1)",
                                "j.setsmatelt(1,1,1,0,2000000000)"})
        EXPECT_NE(FailureOf(outside), "") << outside;
    EXPECT_EQ(Object<VqJoin>(1).GetSMatrix()(1, 1), 0.5);
}

TEST_F(Joins, APastedMatrixMakesTheJoinGeneralAndABadOneChangesNothing) {
    Do("Ref& f = d.addfacet(1,0,0)");
    const std::string record = Record();
    for (const char* bad :
         {"begin <notesTB(1.0)>\nend\n", "begin <VqSMatrix(1.2)>\n1\n1 {1 0}\nend\n",
          "begin <VqSMatrix(1.1)>\n1\n1 {0,5 0}\nend\n", "begin <VqSMatrix(1.1)>\n2\n1 {1 0} {0 0}\n2 {0 0}\nend\n",
          "begin <VqSMatrix(1.1)>\n2\n1 {1 0} {0 0}\n1 {1 0} {0 0}\n2 {0 0} {1 0}\nend\n",
          "begin <VqSMatrix(1.1)>\n-1\nend\n", "begin <VqSMatrix(1.1)>\n4000\nend\n"}) {
        PutOnClipboard(bad);
        EXPECT_THAT(FailureOf("f.pastesmatte()"), HasSubstr("Failed to read text block in the clipboard!")) << bad;
        EXPECT_EQ(Record(), record);
    }
    PutOnClipboard(
        "begin <VqSMatrix(1.0)>\n// by hand\n3\n7 {0 0} {0.6 0.8} {0 0}\n\n9 {0 0} {0 0} {0 0}\n1 {0 0} {0 0} {1 "
        "0}\nend\n");
    Do("f.pastesmatte()");
    const VqFacet& facet = Object<VqFacet>(1);
    EXPECT_TRUE(facet.IsGeneral());
    EXPECT_EQ(facet.matrixTE(2, 1), std::complex(0.6, 0.8));
    EXPECT_EQ(facet.matrixTM, VqSMatrix(2));
}

TEST_F(Joins, AMatrixOfAnotherSizeSurvivesUndoAndRedo) {
    Do("d.addfacet(1,0,0)");
    VqSMatrix wanted(3);
    wanted(3, 2) = {0.1 + 0.2, 1};
    {
        ktCopyMap map;
        const auto edited = ktCopyOf(Object<VqFacet>(1), map);
        edited->matrixTM = wanted;
        const KTString script = Object<VqFacet>(1).GetChangeScript(*edited, map);
        EXPECT_EQ(Object<VqFacet>(1).matrixTM.GetSize(), 2);
        Edit(script.Str());
    }
    Undo();
    EXPECT_EQ(Object<VqFacet>(1).matrixTM, VqSMatrix(2));
    Redo();
    EXPECT_EQ(Object<VqFacet>(1).matrixTM, wanted);
}

TEST_F(Joins, RecordsFromBeforePolarisationsAreRead) {
    const std::string empty = Record();
    const auto read = [&](const std::string& header, const char* sides, const std::string& rest) {
        std::string object = "begin <" + header + ">\n1 2 0\nold\n1\nbegin <VqPortsList(1.0)>\n";
        for (; *sides; ++sides) object += std::string("begin <VqOldPort(1.0)>\n") + *sides + "\nend\n";
        return Read(Replaced(empty, "\"Objects\"", "\"Objects\"\n" + object + "end\n" + rest + "end"));
    };
    ASSERT_EQ(read("VqFacet(1.2)", "10", "1\n0.3 0.1\n0.5 0.25\n0 0\n0 0\n"), "");
    EXPECT_EQ(Object<VqFacet>(1).te.reflcoeff, 0.3);
    EXPECT_EQ(Object<VqFacet>(1).te.tlr.GetValue(), std::complex(0.5, 0.25));
    EXPECT_EQ(Object<VqFacet>(1).tm.reflcoeff, 0);

    const std::string matrix = "begin <VqSMatrix(1.0)>\n1\n1 {0.5 0}\nend\n0 0 1 0\n";
    ASSERT_EQ(read("VqPowerSplitter(1.2)", "100", matrix + "0.3 0.1 0 0.5\n"), "");
    EXPECT_EQ(Object<VqPowerSplitter>(1).matrixTM(1, 1), 0.5);
    EXPECT_EQ(Object<VqPowerSplitter>(1).te.couplingcoeffl1r1, 0.3);
    EXPECT_EQ(Object<VqPowerSplitter>(1).tm.couplingcoeffl1r1, 0.5);
    EXPECT_THAT(read("VqPowerSplitter(1.2)", "100", matrix + "1.2 0 0 0\n"),
                HasSubstr("Invalid VqPowerSplitter parameters in line:\n   1.2"));
}

}  // namespace
