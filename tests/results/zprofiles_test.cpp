/*
 * Checks profiles along the length of a device, from the ordering of the selected sections into a
 * chain to the curves that the dialogs draw over it. A device is built by script, its sections are
 * linked and, where values are wanted, it is run; only then can a profile be computed from the
 * engine's device. The same quantities are read by direct calls and through the menus, so that the
 * computation and the windows are both covered. The expected numbers follow from lengths, losses
 * and currents, and objects are numbered in the order in which they were added.
 */
#include <wx/checkbox.h>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/results/runresults.h"
#include "circuit/results/sectionchain.h"
#include "circuit/results/vqinspectzeltdlg.h"
#include "circuit/results/zprofiledata.h"
#include "circuit/results/zprofiledialogs.h"
#include "circuit/sections/vqwgsection.h"
#include "resultsuser.h"
#include "wx/tdtw/calculator/tdcalculator.h"

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;

namespace {

// Adds to the circuit windows what is needed to pick sections by number, to link them and to reach
// commands on the right-click menu.
class ZProfiles : public CircuitWindows {
protected:
    // Keeps the order of the given numbers, so a test can hand over a selection that is out of
    // order. An object that is no section makes the cast throw.
    std::vector<const VqSection*> Sections(const std::vector<int>& objects) {
        std::vector<const VqSection*> sections;
        for (const int object : objects)
            sections.push_back(&dynamic_cast<VqSection&>(*At<VqDevice>("d").GetElementAt(object)));
        return sections;
    }

    /// The numbers of the objects in the order of the chain, negative for those passed backwards.
    std::vector<int> Chain(const std::vector<int>& objects) {
        // A chain entry names its section by elementNumber, so the object numbers are written
        // there first. They start at 1, which leaves the sign free to mark a reversed section.
        for (const int object : objects) At<VqDevice>("d").GetElementAt(object)->elementNumber = object;
        std::vector<int> order;
        for (const SelectedSection& entry : GetSelectedSectionChain(Sections(objects)))
            order.push_back(entry.reversed ? -entry.section : entry.section);
        return order;
    }

    void AddSectionsAt(const std::vector<double>& positions) {
        for (const double z : positions) Do(ktFormat("d.addwgsection(1,%g,0)", z).Str());
    }
    void Link(int object, int port, int otherObject, int otherPort) {
        Do(ktFormat("d.addlink(1,%d,%d,%d,%d)", object, port, otherObject, otherPort).Str());
    }

    /// A laser of 300 um whose active layer is 2 um by 0.1 um, with a lifetime of 2 ns, steady below threshold at 6 mA.
    void RunSteadyLaser() {
        // Written first because the script below loads the material file by its name.
        folder.Write(
            "plain.mat",
            "<materbase(2.21)>\nBEGIN Clad\nRIX_POLYX 1 3.2\nEND\n"
            "BEGIN Bulk\nRIX_POLYX 1 3.55\nNG_POLYL 1 4\nEGAP 0.8\nDOSCB 2.1e17\nDOSVB 7.7e18\n"
            "GAINL_LOGN 1.5e18 3e-16\nGAIN_LAMFUNC 0 1.55 0 0 0 0\nRADRECOMB 1e12 0 0\nNRADRECOMB 2000 0 0\nEND\n");
        Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.setmaterbase(plain.mat);"
           "g.insertslice(1); Ref& l = g.slices[1]; l.width=2; l.insertlayer(1); l.insertlayer(2); l.insertlayer(3);"
           "l.layers[1].material=Clad; l.layers[1].size=2; l.layers[3].material=Clad; l.layers[3].size=2;"
           "l.layers[2].material=Bulk; l.layers[2].size=0.1; l.layers[2].cfseg=1;"
           "Ref& v = g.evlist; v.svp.solvid=6; v.rvp.maxnmodes=1; v.rvp.mintefrac=50; v.update()");
        AddGainSection(300, 4);
        // Steps of 50 divide the 300 um into six, and the middles of these are the points of the
        // profiles. The noise switches are off so that the steady values can be held to 1 %.
        Do("Ref& i = d.addcurrdrive(1,1,1); Ref& e = i.elecsig.insert(RAMP,1); e.tw=100; e.f2=6;"
           "t.zstep=50; t.enelecnoise=0; t.ennenoise=0; t.totaltime=16; t.run()");
    }

    const CLDevice& Device() { return *At<TDCalculator>("t").GetEngineDevice(); }

    /// Chooses a command of the menu that a right click at the point opens.
    void ChooseFromMenu(const PointT<double>& point, int id) {
        // Puts the canvas into the state that a right click leaves behind and then sends the menu
        // command to the frame, so no real menu has to open. If nothing lies at the point, the
        // assertion leaves this helper only and no command is sent; the calling test goes on.
        uiCanvas& canvas = *Editor().GetCanvas();
        uiObjRef found;
        ASSERT_TRUE(canvas.FindObject(found, point));
        uiCanvas::mspLastRightClickObject = found.object;
        uiCanvas::msLastRightClickPositionUsr = point;
        uiCanvas::msInRightClickMenu = true;
        wxCommandEvent choice(wxEVT_MENU, id);
        Editor().ProcessWindowEvent(choice);
        // Commands sent later by other ways must not take the clicked object for their target. For
        // a command that opens a modal dialog, this line is reached only after the dialog has
        // closed.
        uiCanvas::msInRightClickMenu = false;
    }
};

TEST_F(ZProfiles, AChainRunsFromLeftToRightThroughJoinsAndTurnedSections) {
    // Objects 1 to 4 stand at z = 5, 9, 2 and 12, so from left to right they are 3, 1, 2 and 4.
    // The facets become objects 5 and 6; they join sections but are not listed in a chain.
    AddSectionsAt({5, 9, 2, 12});
    Do("d.addfacet(1,6,0); d.addfacet(1,7,0)");
    // The path enters section 1 at its port 2 and leaves it at port 1, against its own direction,
    // hence the -1 below.
    Link(3, 2, 1, 2);
    Link(1, 1, 5, 1);
    Link(5, 2, 6, 1);
    Link(6, 2, 2, 1);
    EXPECT_THAT(Chain({1, 2, 3}), ElementsAre(3, -1, 2));
    EXPECT_THAT(Chain({1, 2}), ElementsAre(-1, 2));
    EXPECT_THAT(Chain({4}), ElementsAre(4));

    // Section 1 lies between these two and is not selected. A gap gives an empty chain and an
    // error, whereas leaving out a section at the end, as above, does not.
    EXPECT_THAT(Chain({2, 3}), ElementsAre());
    EXPECT_EQ(TakeError(), "Sections are not selected correctly!\n");
    EXPECT_THAT(Chain({}), ElementsAre());
    EXPECT_EQ(TakeError(), "No section is selected!\n");

    // This link closes the ring, so no section has a free end to start from. The order must still
    // begin with section 3, the leftmost.
    Link(2, 2, 3, 1);
    EXPECT_THAT(Chain({1, 2, 3}), ElementsAre(3, -1, 2));
}

TEST_F(ZProfiles, ParallelArmsAreNoChain) {
    AddSectionsAt({2, 6, 6, 10});
    Do("d.addpowersplitter(1,4,0); d.addpowercoupler(1,8,0)");
    Link(1, 2, 5, 1);
    Link(5, 2, 2, 1);
    Link(5, 3, 3, 1);
    Link(2, 2, 6, 1);
    Link(3, 2, 6, 2);
    Link(6, 3, 4, 1);
    // Each of these selections holds both arms, 2 and 3, and there is no single path through both.
    for (const std::vector<int>& selection : {std::vector{1, 2, 3, 4}, {1, 2, 3}, {2, 3, 4}}) {
        EXPECT_THAT(Chain(selection), ElementsAre());
        EXPECT_EQ(TakeError(), "Sections are not selected correctly!\n");
    }
    // With one arm left out the path is unique and passes through the splitter and the coupler.
    EXPECT_THAT(Chain({1, 3, 4}), ElementsAre(1, 3, 4));
}

// Compares the profiles of a steady laser with values worked out by hand, first by direct calls,
// then through the dialogs of the section and its contact.
TEST_F(ZProfiles, ALaserBelowThresholdHoldsWhatItsCurrentBrings) {
    RunSteadyLaser();
    using enum ActiveLayerQuantity;
    // 6 mA on 300 um by 2 um are 1000 A/cm^2, and along the length 6 / 300 = 0.02 mA/um. With 2 ns
    // and a volume of 6e-11 cm^3, I * tau / (q * V) gives 1.248e18 carriers per cm^3. The lateral
    // position 0.1 picks one of four strips of 0.5 um, a quarter of the 0.02, and the range 0 to
    // 0.25 is an eighth of the width. Ranges may run backwards or past the edge. There is no
    // second active layer, and nothing is found at the edge position 1, so both give 0.
    const struct {
        ActiveLayerQuantity quantity;
        const char *layers, *lateral;
        float expected;
    } cases[] = {
        {carrierDensity, "", "", 1.248f},      {carrierDensity, "5 - 0", "0.7 - -0.2", 1.248f},
        {carrierDensity, "2", "", 0},          {carrierDensity, "", "1", 0},
        {currentDensity, "", "", 1000},        {currentDensity, "", "-0.3 - 0.1", 1000},
        {currentDensity, "", "-5 - 5", 1000},  {currentPerLength, "", "", 0.02f},
        {currentPerLength, "", "0.1", 0.005f}, {currentPerLength, "", "0 - 0.25", 0.0025f},
    };
    const SelectedSection chain[] = {{.section = 1}};
    for (const auto& [quantity, layers, lateral, expected] : cases) {
        ZProfileData profile;
        ASSERT_TRUE(ComputeActiveLayerZData(Device(), chain, profile, layers, lateral, quantity));
        EXPECT_THAT(profile.x, ElementsAre(25, 75, 125, 175, 225, 275));
        // The tolerance is 1 % of the expected value, so where 0 is expected only 0 will do.
        EXPECT_THAT(profile.y, Each(FloatNear(expected, expected / 100))) << profile.yTitle << " at " << lateral;
    }

    // The same through the menus of the section and its contact.
    const PointT<double> section = At<VqWGSection>("s").GetPosition();
    InDialog<VqALZDataDlg>([&] { ChooseFromMenu(section, kVqIdActiveLayerData); },
                           [this](DDialog& dialog) {
                               // A range that cannot be read must bring the hint and no chart.
                               // That no chart is shown can be checked so simply because none has
                               // been opened yet in this test.
                               for (const char* unreadable : {"0 to 3", "xyz", "1 -", "0 - 3 um"}) {
                                   Form(dialog).Type("IDC_LATRANGE", unreadable);
                                   Form(dialog).Press("IDC_PLOT");
                                   EXPECT_THAT(TakeMessages(), HasSubstr("such as -1 - 1")) << unreadable;
                                   EXPECT_FALSE(FindShown<vzChart>());
                               }
                               // An empty range means the whole width, as in the direct calls
                               // above.
                               Form(dialog).Type("IDC_LATRANGE", "");
                               vzChart& chart = Form(dialog).Plot();
                               EXPECT_THAT(Values(chart.YValues(1)), Each(DoubleNear(1.248, 0.012)));
                               Look(dialog, "activelayers");
                           });
    InDialog<VqInspectZEltDlg>([&] { ChooseFromMenu(section, kVqIdXSectionState); },
                               [&](DDialog& dialog) {
                                   vzChart& chart = Form(dialog).Plot("IDC_IPROFILE");
                                   // The middles of the four strips of 0.5 um across the 2 um of
                                   // the layer.
                                   EXPECT_THAT(Values(chart.XValues(1)), ElementsAre(-0.75, -0.25, 0.25, 0.75));
                                   EXPECT_THAT(Values(chart.YValues(1)), Each(DoubleNear(1000, 10)));
                                   Look(dialog, "xsection");
                                   // The position 1.5 is refused, with a message that repeats the
                                   // value.
                                   Form(dialog).Type("IDC_ZFRAC", "1.5");
                                   Form(dialog).Press("IDC_TPROFILE");
                                   EXPECT_THAT(TakeMessages(), HasSubstr("zFrac=1.5"));
                               });
    const PointT<double> contact = At<VqWGSection>("s").GetContact(1)->GetPosition();
    InDialog<VqContactZDlg>([&] { ShowContactProfile(Editor(), At<VqWGSection>("s"), contact); },
                            [](DDialog& dialog) {
                                vzChart& chart = Form(dialog).Plot();
                                // Curve 3 is the current per length: 6 mA over 300 um.
                                EXPECT_THAT(Values(chart.YValues(3)), Each(DoubleNear(0.02, 2e-4)));
                                Look(chart, "contact-chart");
                                Look(dialog, "contact");

                                // Has to be in place before the press below, and it looks at the
                                // parent of the box as well as answering it.
                                const ModalAnswers<wxMessageDialog> box([&](wxMessageDialog& shown) {
                                    EXPECT_EQ(shown.GetParent(), &dialog) << "under another window nobody sees it";
                                    return wxID_OK;
                                });
                                // With these three curves switched off, the press is expected to
                                // bring a message box and no chart.
                                for (const char* curve : {"IDC_V", "IDC_ILONG", "IDC_IJUNC"})
                                    Form(dialog).Get<wxCheckBox>(curve).SetValue(false);
                                Form(dialog).Press("IDC_PLOT");
                            });
}

// Section 1 is selected while the menu is opened over section 2. The profile must then cover
// section 2 alone.
TEST_F(ZProfiles, TheMenuOfASectionOutsideTheSelectionMeansThatSectionAlone) {
    AddGuide(20, 3.2);
    AddGuide(30, 2.5);
    Do("s.setposition(8,2); s.name=Second");
    AddSteadySource(1, 1, 2);
    Do("t.totaltime=0.01; t.run()");
    uiCanvas& canvas = *Editor().GetCanvas();
    // Selecting the view does not go through a click, so the canvas is told of the change in the
    // next line.
    At<VqDevice>("d").GetObjectAt(1)->GetView()->Select();
    canvas.OnUnorderedSelectionChanged();
    InDialog<VqModeZDataDlg>(
        [&] {
            ChooseFromMenu({8, 2}, kVqIdModeData);
        },
        [](DDialog& dialog) {
            vzChart& chart = Form(dialog).Plot();
            EXPECT_EQ(chart.GetTitle(), "Mode Data Z-Profile: Second");
            // Section 2 is 30 um long and is shown in steps of 10. Each step gives its two ends,
            // so inner borders appear twice, and the positions count from the start of this
            // section.
            EXPECT_THAT(Values(chart.XValues(1)), ElementsAre(0, 10, 10, 20, 20, 30));
        });
}

TEST_F(ZProfiles, PassiveSectionsShowTheirModesAndPower) {
    AddGuide(20, 3.2);
    // Meant for the first guide only: after the next AddGuide the name s stands for the second.
    Do("s.efflosste=100");
    AddGuide(30, 2.5);
    Do("s.setposition(8,2)");
    // Both sections are joined at their port 2, so the second one is passed backwards.
    Link(1, 2, 2, 2);
    AddSteadySource(1, 1, 2);
    // Handed over in the wrong order on purpose; the first 20 um of the profiles must still belong
    // to section 1.
    const std::vector<const VqSection*> both = Sections({2, 1});
    const auto show = [&](ZProfileKind kind) { ShowZProfile(Editor(), At<VqDevice>("d"), kind, both); };
    // Before a run there is only a message and no dialog.
    show(ZProfileKind::modeData);
    EXPECT_EQ(TakeMessages(), "Device not computed!");

    Do("t.totaltime=0.01; t.run()");
    // Here the command comes from the frame and acts on the selection, not on an object that was
    // clicked.
    Editor().SelectAll(*Editor().GetCanvas());
    InDialog<VqModeZDataDlg>(
        [&] { Editor().ProcessCommand(kVqIdModeData); },
        [&](DDialog& dialog) {
            const Form form(dialog);
            form.Choose("IDC_PLOTTYPE", 1);
            vzChart& chart = form.Plot();
            EXPECT_THAT(Values(chart.XValues(1)), ElementsAre(0, 10, 10, 20, 20, 30, 30, 40, 40, 50));
            // The loss of 100 covers the two steps of the first guide, that is four points, and
            // the six points of the second have none.
            EXPECT_THAT(Values(chart.YValues(1)), ElementsAre(100, 100, 100, 100, 0, 0, 0, 0, 0, 0));
            Look(dialog, "modedata");

            form.Choose("IDC_PLOTTYPE", 3);
            form.Press("IDC_PLOT");
            EXPECT_THAT(TakeMessages(), HasSubstr("not available for passive sections"));
            // The guides have TE modes only, so after the change to TM another message is expected
            // than for the plot type.
            form.Choose("IDC_POLN", 1);
            EXPECT_EQ(form.Text("IDC_MODEIDXLABEL"), "TM mode idx");
            form.Press("IDC_PLOT");
            EXPECT_THAT(TakeMessages(), HasSubstr("No modes with this polarisation"));
        });
    InDialog<VqModeZPowerDlg>([&] { show(ZProfileKind::modePower); },
                              [&](DDialog& dialog) {
                                  vzChart& chart = Form(dialog).Plot("IDOK");
                                  // A loss of 100 per cm over 20 um gives the exponent 0.2, and
                                  // the second guide takes nothing away, so 2 mW end as 2 *
                                  // exp(-0.2) = 1.637.
                                  EXPECT_NEAR(chart.YValues(2).back(), 2 * std::exp(-0.2), 1e-5);
                                  EXPECT_EQ(chart.ScaleOf(3), 1);
                                  Look(chart, "modepower-chart");
                                  Look(dialog, "modepower");
                                  // The chain is only 50 um long, so no points remain from 70 on.
                                  // IDOK draws the chart in this dialog and leaves it open, which
                                  // is why it can be pressed again.
                                  Form(dialog).Type("IDC_ZSTART", "70");
                                  Form(dialog).Press("IDOK");
                                  EXPECT_EQ(TakeMessages(), "Too few points to plot!");
                              });
    InDialog<VqALZDataDlg>([&] { show(ZProfileKind::activeLayerData); },
                           [&](DDialog& dialog) {
                               Form(dialog).Press("IDC_PLOT");
                               EXPECT_THAT(TakeMessages(), HasSubstr("this section is passive"));
                           });
    ShowXSectionState(Editor(), At<VqWGSection>("s"), wxDefaultPosition);
    EXPECT_EQ(TakeMessages(), "Section is passive!");
}

// Puts every kind of section with several arms into one chain, together with a filter, and checks
// which lengths count.
TEST_F(ZProfiles, SectionsWithSeveralArmsShowTheirFirstAndAFilterIsLeftOut) {
    AddGuide(20);
    for (const char* kind : {"yjunction", "direcoupler", "mzi", "wgcross"})
        Do(ktFormat("Ref& s = d.add%s(1,8,0); s.effindexte=2.5; s.effgroupindexte=3.6", kind).Str());
    // Objects 2 to 5 are the junction, the coupler, the interferometer and the crossing, in the
    // order of the loop above.
    Do("d.objects[2].length=30; d.objects[3].length=40; d.objects[4].arm1length=50; d.objects[4].deltalength=20;"
       "d.objects[5].armlength=30");
    // The filter becomes object 6. Its ports are refreshed at the end of the script, before the
    // links below use them.
    Do("Ref& f = d.addfirSection(1,9,0); Ref& x = f.smatspectrum; x.alloc(2,2,1); x.setportdata(1,1,1,1,a,a);"
       "x.setportdata(2,2,1,1,b,b); x.initspecindices(); x.setindex(1,1,2,1,1); x.defineoptlength(1,180);"
       "x.definewavelength(1,1.4); x.definewavelength(2,1.7); x.defineamplitude(1,1,0.5,0);"
       "x.defineamplitude(1,2,0.5,0); f.refreshports()");
    Link(1, 2, 2, 1);
    Link(2, 2, 3, 1);
    // The filter sits between the coupler and the interferometer, so the chain has to lead through
    // it although it adds no length.
    Link(3, 3, 6, 1);
    Link(6, 2, 4, 1);
    Link(4, 2, 5, 1);
    AddSteadySource(1, 1);
    Do("t.totaltime=0.01; t.run()");

    const std::vector<SelectedSection> chain = GetSelectedSectionChain(Sections({1, 2, 3, 4, 5, 6}));
    const CLDevice& device = *At<TDCalculator>("t").GetEngineDevice();
    ZProfileData index;
    ASSERT_TRUE(ComputeModeZData(device, chain, index, 0, 1, ModeQuantity::effectiveIndex));
    // The first four points belong to the guide, 20 um in two steps with two ends each. From there
    // on all sections have the index 2.5.
    EXPECT_THAT(std::vector(index.y.begin() + 4, index.y.end()), Each(2.5f));
    // The interferometer counts with its first arm of 50, without the 20 of deltalength, and the
    // crossing with its arm twice. The sum is 200, with nothing for the filter.
    EXPECT_EQ(index.x.back(), 20 + 30 + 40 + 50 + 2 * 30);

    ModeZPowerData power;
    ASSERT_TRUE(ComputeModeZPower(power, device, chain));
    // Both profiles walk the same chain, so they must end at exactly the same position.
    EXPECT_EQ(power.z.back(), index.x.back());
}

}  // namespace
