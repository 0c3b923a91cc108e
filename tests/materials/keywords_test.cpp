#include "materialfixture.h"

using testing::StartsWith;

namespace {

using Keywords = MaterialFixture;

// The point at which the tables below evaluate.
constexpr double kX = 0.5, kY = 0.25, kLambda = 2, kT = 35;

TEST_F(Keywords, DefineTheIndex) {
    const std::pair<const char*, double> cases[] = {
        {"rix_polyl 2 3.2 -0.1 ignored\nLAMBDA_REF 1.5//um", 3.15},
        {"RIX_POLYL 1 0", 1},
        {"RIX_POLYX 2 3 1\nRIX_POLYT 2 // over lines\n0\n0.01\nTEMP_REF 15", 3.7},
        {"RIX_POLYX 12 1 0 0 0 0 0 0 0 0 512 7 7", 2},
        {"RIX_POLYL 12 2 0 0 0 0 0 0 0 0 0 7\n7", 2},
        {"RIX_A1L 6 1", 3},
        {"RIX_A2L 1.5 3 0.1 0.01", 3.24},
        {"RIX_EXPRESSION \"x + 10*y + 100*lambda + 1000*T\" // all four", 35203},
        {"RIX_EXPRESSION \"2*lambda", 4},
        {"RIX_FUNCXY POLY2D\n2 2 0 1 0 1\n1 2\n3 4\nENDDEF\nRIX_POLYL 1 0.1", 3.6},
        {"RIX_FUNCXY SPLINE2D\n2 2 0 1 0 1\n1 2\n3 4\nENDDEF", 2.25},
        {"RIX_POLYX 1 3\nANAL_SILICON1 25 0 ignored\nRIX_POLYX 1 2", 2},
        {"PERMITTIVITY_EXPRESSION \"8\"\nPERMEABILITY_POLYX 2 0 2\nPERMEABILITY_POLYT 2 0 0.1", 4},
        {"PERMITTIVITY_EXPRESSION \"8\"\nPERMEABILITY_EXPRESSION \"lambda\"", 4},
    };
    for (const auto& [keywords, n] : cases) EXPECT_NEAR(Define(keywords).nr(kX, kY, kLambda, kT), n, 1e-12) << keywords;
}

TEST_F(Keywords, DefineTheLossPerCentimetre) {
    const std::pair<const char*, double> cases[] = {
        {"MATLOSS_POLYX 2 1 2\nMATLOSS_POLYL 2 0 10\nMATLOSS_POLYT 2 0 10", 122},
        {"MATLOSS_EXPRESSION \"T\"", 35},
        {"MATLOSS_POLYL 1 1\nMATLOSS_FUNCXY POLY2D\n1 2 0 1 0 1\n2 4\nENDDEF", 4},
        {"ANAL_SIO2GEO2A 25 0", 0.02975},
    };
    for (const auto& [keywords, loss] : cases)
        EXPECT_NEAR(Define(keywords).alpha(kX, kY, kLambda, kT, 0), loss / 1e4, 1e-15) << keywords;
}

TEST_F(Keywords, ConvertCarrierDataToMicrons) {
    const MaterB& m = Define("RADRECOMB 2 3 4e-12\nNRADRECOMB 4 1 1e-12\nDIFFUSION 1e4 2e-8\nGAIN_EPS 2e-17\nT_EPS 5");
    EXPECT_DOUBLE_EQ(m.Rtsr(10), 430.5);
    EXPECT_DOUBLE_EQ(m.Rts(10), 540.75);
    EXPECT_DOUBLE_EQ(m.Ddif(0, 0, 10, kT), 21);
    EXPECT_DOUBLE_EQ(m.gainEps, 2e-5);
    EXPECT_DOUBLE_EQ(m.tEps, 5e-3);

    const MaterB& full = Define(
        "GAIN_LOGN 1e18 1\nDIFFUSE_POLYN 2 0 100\nDIFFUSE_POLYT 2 0 1\n"
        "DIFFUSE_FUNCXY SPLINE2D\n1 2 0 1 0 1\n0 4\nENDDEF");
    EXPECT_DOUBLE_EQ(full.Ddif(kX, kY, 2e6, kT), 211e-4);
}

TEST_F(Keywords, DescribeTheComposition) {
    const MaterB& m = Define("MXPARM ON 0.3 [0.1 : 1] \"Al fraction\"\nMYPARM OFF 0.2");
    EXPECT_EQ(std::tuple(m.mxFlags, m.mxDefault, m.mxMin, m.mxMax), std::tuple(3, 0.3, 0.1, 1.0));
    EXPECT_STREQ(m.getmxName(), "Al fraction");
    EXPECT_FALSE(m.UsesMy());
    EXPECT_EQ(m.myDefault, 0.2);
    EXPECT_EQ(m.getmyName(), nullptr);
    EXPECT_STREQ(Define("ANAL_ALGAAS 25 1").getmxName(), "x:bandgap[um]");
}

TEST_F(Keywords, RefuseWrongArguments) {
    const char* missing = "Syntax error in material database \"M\" parameter";
    const std::pair<const char*, const char*> cases[] = {
        {"ANAL_SIN1", "Error in material \"M\"\nunrecognised parameter name \"ANAL_SIN1\" "},
        {"LAMBDA_REF", missing},
        {"LAMBDA_REF 1,55", missing},
        {"RIX_POLYX 1 3,5", missing},
        {"EGAP nan", missing},
        {"RIX_POLYX 3 1 2\n3", missing},
        {"RIX_POLYL 2000000000 1", missing},
        {"RIX_POLYL -1", missing},
        {"RIX_POLYL 3.2", missing},
        {"PERMITTIVITY_DEBYE 2000000000 1", missing},
        {"RIX_FUNCXY POLY2D\n2 2 0 1 0 1\n1 2\n3\nENDDEF", missing},
        {"RIX_FUNCXY POLY2D\n1 1 0 1 0 1\n1", missing},
        {"RIX_FUNCXY POLY2D\n1 1 0 1 0 1,5\n1\nENDDEF", missing},
        {"RIX_FUNCXY POLY2D\n99999 99999 0 1 0 1", missing},
        {"RIX_FUNCXY POLY2D\n1 1 1 0 0 1\n1\nENDDEF", "polynomial \"RIX_FUNCXY\": param limits were silly\n"},
        {"RIX_FUNCXY poly2d", "Expected POLY2D or SPLINE2D\n"},
        {"RIX_EXPRESSION sqrt(2)", "expected quotes in RIX_EXPRESSION\n"},
        {"RIX_DC x", "missing isotropic dc in RIX_DC\n"},
        {"RIX_DC 3 dnab = 1", "expected \"dnij\" in RIX_DC\n"},
        {"RIX_DC 3 dn11 = 0,5", "expected a number behind \"dn11=\"\n"},
        {"RIX_ANISOTROPIC daxx = 1", "expected dnxx etc in RIX_ANISOTROPIC\n"},
        {"RIX_ANISOPOLYX dnxx 1 1", "expected dn_xx etc\n"},
        {"RIX_EOCOEF <XCUT> r14 = 1", "expected r11 etc in RIX_EOCOEF\n"},
        {"RIX_PHOTOELCOEF <XCUT> r71 = 1", "expected r11 etc in RIX_PHOTOELCOEF\n"},
        {"RIX_EOCOEF <(1 0 0) (0 1 0)>", "Expected 9 params in orientation matrix\n"},
        {"RIX_EOCOEF <(1 0 0) (0 1 0) (0 0 1,5)>", "Expected 9 params in orientation matrix\n"},
        {"RIX_EOCOEF <(1 0 0) (1 0 0) (0 0 1)>", "zero matrix determinant!\n"},
        {"ANAL_LINBO3 25 <QCUT>", "unexpected string \"QCUT\"\n"},
        {"ANAL_LINBO3 25 ZCUT", "Expected <orientation>\n"},
        {"MATLOSS_EYFRAC 2.5", "MATLOSS_EYFRAC value was silly\n"},
        {"MXPARM ON 0.3", "syntax error in MXPARM in material M\n"},
        {"MXPARM ON 0,3 [0 : 1] \"x\"", "syntax error in MXPARM in material M\n"},
        {"MXPARM ON 0.3 [0 : 0,5] \"x\"", "syntax error in MXPARM in material M\n"},
        {"RADRECOMB 0 0 0", "ts was <=0 in material M\n"},
        {"NRADRECOMB 1e-9 0 0", "must define RADRECOMB before NRADRECOMB in M"},
        {"PERMITTIVITY_DEBYE 0\nPERMITTIVITY_POLYT 1 2", "syntax error in permittivity polyt in material M\n"},
        {"PERMEABILITY_POLYX 1 2\nPERMEABILITY_DRUDELORENTZ 0 1 1",
         "PERMEABILITY_DRUDELORENTZ being used while another permeability flag has already been used in material M\n"},
    };
    for (const auto& [keywords, message] : cases) {
        Define(keywords);
        EXPECT_THAT(TakeError(), StartsWith(message)) << keywords;
    }
}

}  // namespace
