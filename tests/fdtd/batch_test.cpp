#include <wx/frame.h>
#include <wx/listctrl.h>

#include "app/vqapp.h"
#include "structure/batch/batchdialogs.h"
#include "structure/document/fsdevice.h"
#include "structurefixture.h"
#include "support/dialoguser.h"
#include "support/formuser.h"
#include "ui/projects/nodeclipboard.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A structure that has the three commands of a job.
class DeviceWithEngine : public FsDevice {
public:
    std::function<void()> calculate = [] {};
    std::vector<std::string> stored;

private:
    void OnPublish() override {
        FsDevice::OnPublish();
        const auto run = [action = calculate] { action(); };
        const auto clear = [] { error.set("nothing to clear"); };
        const auto store = [this](const KTString& text) {
            text == "bad" ? error.set("disk full") : stored.push_back(text.Str());
        };
        PublishFunction("calculatefdtd", run, "");
        PublishFunction("clearfdtd", clear, "");
        PublishFunction("storeresults", store, "");
    }
};

class Batch : public WithStructure, private KtBatchManagerObserver {
protected:
    Batch() { manager.AddObserver(*this); }

    DeviceWithEngine& AddNodeWithEngine(const std::string& name) {
        Do("p.addsubnode(FsDevice," + name + ")");
        ktEditorNode& node = Node(name);
        node.SetDevice(std::make_unique<DeviceWithEngine>());
        manager.AddJob(node, false);
        return static_cast<DeviceWithEngine&>(*node.GetDevice());
    }
    /// The progress codes of a run, then the jobs' states.
    std::string RunBatch() {
        codes_.clear();
        manager.Run();
        codes_ += ' ';
        for (const auto& job : manager.GetJobs()) codes_ += job->GetStateLetter();
        return codes_;
    }
    static wxFrame* MainFrame() { return static_cast<VqApp*>(wxTheApp)->getMainFrame(); }
    static KtBatchManagerDialog& OpenDialog() {
        MainFrame()->ProcessCommand(kIdBatchManager);
        auto* dialog = FindShown<KtBatchManagerDialog>();
        if (!dialog || !ShowAndActivate(*dialog)) throw std::runtime_error("the batch manager did not open");
        return *dialog;
    }

    KtBatchManager manager;

private:
    void OnBatchProgress(Progress progress) override { codes_ += std::to_string(progress); }

    std::string codes_;
};

TEST_F(Batch, AJobFailsAndSaysThatThereIsNoCalculationAlsoAfterAnUndo) {
    manager.AddJob(Node(), false);
    Edit("@.temperature=30");
    Node().GetCommandManager().Undo();
    Do("n.rename(E)");
    EXPECT_EQ(RunBatch(), "07 F");
    const KtBatchJob& job = *manager.GetJobs()[0];
    EXPECT_EQ(job.name, "P::E");
    EXPECT_THAT(job.errorMessage.Str(), HasSubstr("No FDTD calculation is part of this program."));
    EXPECT_THAT(job.errorMessage.Str(), HasSubstr("calculatefdtd"));
    EXPECT_TRUE(job.node->GetCommandManager().CanRedo());
    EXPECT_THAT(boxes.texts, IsEmpty());

    Do("app.closeall()");
    EXPECT_THAT(lines.warnings, HasSubstr("P::E has been removed"));
    EXPECT_EQ(RunBatch(), "5 ");
}

TEST_F(Batch, GoesOnAfterAFailureStopsBetweenJobsAndSkipsWhatIsCompleted) {
    AddNodeWithEngine("A");
    DeviceWithEngine& second = AddNodeWithEngine("B");
    AddNodeWithEngine("C");
    const std::string description = "two\r\nlines\"); app.closeall(); \\";
    manager.GetJobs()[0]->description = "bad";
    manager.GetJobs()[1]->description = description;
    second.calculate = [&] { manager.RequestStop(); };
    EXPECT_EQ(RunBatch(), "0103126 FCW");
    EXPECT_EQ(manager.GetJobs()[0]->errorMessage, "disk full");

    manager.GetJobs()[0]->description = "";
    EXPECT_EQ(RunBatch(), "0120125 CCC");
    EXPECT_THAT(second.stored, ElementsAre(description));
}

TEST_F(Batch, ANodeThatGoesDuringTheRunIsNotRun) {
    AddNodeWithEngine("A").calculate = [&] { Do("p.findnode(B).delete(); p.findnode(D).delete()"); };
    AddNodeWithEngine("B");
    EXPECT_EQ(RunBatch(), "0125 C");
}

TEST(BatchJob, ShowsDatesOnlyAcrossMidnight) {
    std::tm local{};
    ASSERT_TRUE(strptime("2026-03-09 23:59:50", "%F %T", &local));
    local.tm_isdst = -1;
    const std::time_t start = std::mktime(&local);
    const auto texts = [&](int from, int to) {
        KtBatchJob job;
        job.SetTimes(start + from, start + to, std::chrono::seconds(to - from));
        return (job.startText + "|" + job.endText + "|" + job.durationText).Str();
    };
    EXPECT_EQ(texts(-123, 0), "23:57:47|23:59:50|2 m 3 s");
    EXPECT_EQ(texts(0, 30), "09.03.2026 23:59:50|10.03.2026 0:00:20|30 s");
    EXPECT_THAT(texts(0, 25 * 3600 + 5), testing::EndsWith("|25 h 0 m 5 s"));
}

TEST_F(Batch, TheWindowQueuesCopiedDevicesOrdersThemAndShowsWhyTheyFailed) {
    KtBatchManagerDialog& dialog = OpenDialog();
    const FormUser form(dialog);
    auto& list = form.Get<wxListCtrl>("IDC_JOBS");
    const auto rows = [&] {
        wxString text;
        for (int row = 0; row < list.GetItemCount(); ++row)
            text << list.GetItemText(row) << " " << list.GetItemText(row, 1) << ";";
        return FromWx(text);
    };
    Do("v.copy()");
    form.Press("IDC_ADDJOB");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("No device found")));
    Do("n.copy()");
    form.Press("IDC_ADDJOB");
    dialog.SelectJob(0);
    Do("p.addsubnode(FsDevice,Ring); p.findnode(Ring).copy()");
    form.Press("IDC_ADDJOB");
    EXPECT_EQ(rows(), "W P::Ring;W P::D;");
    form.Press("IDC_MOVEJOBDOWN");
    form.Press("IDC_MOVEJOBDOWN");
    form.Press("IDC_RUNJOBS");
    EXPECT_EQ(rows(), "F P::D;F P::Ring;");
    boxes.answer = wxID_YES;
    form.Press("IDC_ADDJOB");
    EXPECT_EQ(rows(), "F P::D;W P::Ring;");
    KeepScreenshot(dialog, "batch");

    for (const char* before : {"", "first try"}) {
        const WhenShown<KtBatchJobPropertiesDialog> user([&](auto& properties) {
            const FormUser job(properties);
            EXPECT_THAT(job.Text("IDC_FAILURE"), HasSubstr("No FDTD calculation"));
            EXPECT_EQ(job.Text("IDC_DESCRIPTION"), before);
            job.Type("IDC_DESCRIPTION", "first try");
            KeepScreenshot(properties, "batchjob");
            job.Press("IDOK");
        });
        wxListEvent activation(wxEVT_LIST_ITEM_ACTIVATED, list.GetId());
        activation.SetIndex(0);
        list.ProcessWindowEvent(activation);
    }

    Do("n.delete()");
    EXPECT_EQ(rows(), "W P::Ring;");
    dialog.SelectJob(0);
    form.Press("IDC_REMOVEJOB");
    EXPECT_EQ(rows(), "");
    EXPECT_EQ(&OpenDialog(), &dialog);
    dialog.Close();
}

TEST_F(Batch, ClosingTheWindowDuringARunStopsThatFirst) {
    DeviceWithEngine& first = AddNodeWithEngine("A");
    AddNodeWithEngine("B");
    KtBatchManagerDialog::Open(*MainFrame(), manager);
    const wxWeakRef<KtBatchManagerDialog> dialog = FindShown<KtBatchManagerDialog>();
    first.calculate = [&] {
        EXPECT_EQ(dialog->FindChild("IDC_RUNJOBS")->GetLabel(), "Cancel");
        dialog->Close();
        EXPECT_EQ(FindShown<KtBatchManagerDialog>(), dialog.get());
    };
    FormUser(*dialog).Press("IDC_RUNJOBS");
    EXPECT_TRUE(WaitFor([&] { return !dialog; }));
    EXPECT_EQ(manager.GetJobs()[1]->state, KtBatchJob::kWaiting);
}

}  // namespace
