#include "ktnr/functions/function2d.h"

#include <gmock/gmock.h>

#include "common/files/textblock.h"
#include "support/errors.h"

using testing::HasSubstr;

namespace {

bool Read(KTFunction2DBase& function, std::string_view text) {
    TextBlock block;
    return block.LoadBlock(std::string(text).c_str()) && function.ReadTB(block);
}

PolyFunction2D Bilinear() {
    PolyFunction2D function;
    function.alloc(2, 2);
    for (int i = 0; i < 4; ++i) function.getCoefs()[i / 2][i % 2] = i + 1;
    function.Prepare();
    return function;
}

/// A hat in x1 times a hat in x2, whose grid falls. The natural spline of a hat is 0.6875 half way up.
CSplineFunction2D Hats(int type) {
    const double x1[] = {0, 0, 1, 2}, x2[] = {0, 2.0 / 3, 1.0 / 3, 0};
    const double edge[] = {0, 0, 0, 0}, middle[] = {0, 0, 1, 0};
    const double* rows[] = {nullptr, edge, middle, edge};
    CSplineFunction2D function;
    function.SetLimits(0, 2, 0, 2.0 / 3);
    function.Load(x1, x2, rows, 3, 3, type);
    return function;
}

TEST(Polynomial2D, ValueAndLimits) {
    KTFunction2D function;
    function.name = "P";
    function.x2Name = "y";
    function.held = std::make_unique<PolyFunction2D>(Bilinear());
    EXPECT_EQ(function.Value(5, 7), 1 + 2 * 7 + 3 * 5 + 4 * 35);

    function.held->enLims = true;
    function.Prepare();
    EXPECT_EQ(TakeError(), "polynomial \"P\": param limits were silly\n");
    function.held->SetLimits(0, 1, 0, 1);
    function.Prepare();
    EXPECT_EQ(function.Value(1 + 1e-15, 2), 0);
    EXPECT_EQ(std::pair(error.code, error.subcode), std::pair(4101, 2));
    EXPECT_EQ(TakeError(), "polynomial \"P\": x2:y was 2 - out of range\n");
}

TEST(Spline2D, InterpolatesByItsType) {
    EXPECT_NEAR(Hats(CSplineFunction2D::kBicubic).Value(0.5, 0.5), 0.6875 * 0.6875, 1e-14);
    EXPECT_NEAR(Hats(CSplineFunction2D::kLinearInX1).Value(0.5, 0.5), 0.5 * 0.6875, 1e-14);
    for (int type : {0, 1}) {
        EXPECT_EQ(Hats(type).Value(1, 1.0 / 3), 1);
        EXPECT_EQ(Hats(type).Value(2 + 1e-15, 0), 0);
    }
}

TEST(Spline2D, NeverExtrapolates) {
    const std::tuple<int, double, double, const char*> cases[] = {{1, -1, 0, "0 out of bound(1,3)"},
                                                                  {1, 3, 0, "x1= 3 out of bounds"},
                                                                  {1, 1, -1, "3 out of bound(1,3)"},
                                                                  {1, 1, NAN, "out of bound"},
                                                                  {0, 3, 0, "Failure in 2D spline"}};
    for (const auto& [type, x1, x2, message] : cases) {
        CSplineFunction2D function = Hats(type);
        function.enLims = false;
        EXPECT_EQ(function.Value(x1, x2), 0);
        EXPECT_THAT(TakeError(), HasSubstr(message));
    }
}

TEST(Spline2D, AutomaticGridReachesItsLimitsAlsoWithOneColumn) {
    CSplineFunction2D function;
    function.SetLimits(0.3, 0.9, 0, 1);
    function.alloc(4, 1);
    for (int i = 0; i < 4; ++i) function.Row(i)[0] = i;
    function.Prepare();
    EXPECT_DOUBLE_EQ(function.Value(0.9, 0.5), 3);
    EXPECT_DOUBLE_EQ(function.Value(0.6, 0), 1.5);
}

TEST(Function2D, CopiesAreIndependent) {
    KTFunction2D function;
    function.held = std::make_unique<CSplineFunction2D>(Hats(0));
    const KTFunction2D copy = function;
    function.Rescale(2);
    EXPECT_DOUBLE_EQ(function.Value(0.5, 0.5), 2 * copy.Value(0.5, 0.5));
    function.Init();
    EXPECT_EQ(copy.Value(1, 1.0 / 3), 1);
}

TEST(Function2D, BlocksReadBackExactly) {
    TextBlock block;
    Hats(0).WriteTB(block);
    CSplineFunction2D spline;
    ASSERT_TRUE(Read(spline, block.Text()));
    EXPECT_EQ(spline.Value(0.3, 0.2), Hats(0).Value(0.3, 0.2));

    Bilinear().WriteTB(block);
    EXPECT_THAT(std::string(block.Text()),
                HasSubstr("\n  2 2 0 0.0 0.0 0.0 0.0 // numCoef1 numCoef2 enLims x1min x1max x2min x2max\n"
                          "  1 2 \n  3 4 \nend\n"));
    PolyFunction2D polynomial;
    ASSERT_TRUE(Read(polynomial, block.Text()));
    EXPECT_EQ(polynomial.Value(5, 7), 170);
}

TEST(Function2D, DamagedBlocksAreRefused) {
    for (const char* body : {"2 2 0 0 0 0 0\n1 2\n3\n", "2 1 0 0 0 0 0\n1\n", "500 1 0 0 0 0 0\n", "1 1\n1\n"}) {
        PolyFunction2D function;
        EXPECT_FALSE(Read(function, std::string("begin <Poly2DFunc(1.0)>\n") + body + "end\n")) << body;
    }
}

}  // namespace
