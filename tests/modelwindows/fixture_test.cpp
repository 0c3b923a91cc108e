#include "app/vqapp.h"
#include "support/dialoguser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/sheets/propertysheet.h"
struct F : testing::Test, CircuitIn<RunningProgram> {};
TEST_F(F, A) {
    AddGuide(100);
    EXPECT_EQ(Number("s.length"), 100);
    EXPECT_NE(FailureOf("s.x()"), "");
    Do("p.addsubnode(notesTB,N)");
    OpenWindow("p.findnode(N)");
    SaveAndReopen();
    WhenShown<ktPropertyEditor> u([](auto& s) { s.Close(); });
    dynamic_cast<VqApp&>(*wxTheApp).getMainFrame()->ProcessCommand(kIdApplicationOptions);
}
TEST_F(F, B) {
    AddGuide(100);
    EXPECT_EQ(Number("s.length"), 100);
}
