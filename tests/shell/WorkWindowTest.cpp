// Tests the main window with a real work window.
#include "MainWindow.h"
#include "framework/work/BaseWork.h"

namespace {

class TTeamsForm : public TBaseWorkForm {
public:
    explicit TTeamsForm(QWidget* owner) : TBaseWorkForm(owner, "TeamsForm") {
        setWindowTitle("Staffeln");
        WorkDB.SetTableName("Teiln");
        tvWorkGridDB->AddColumns({{"IdNr", "Nr", 60}, {"StBez", "Bezeichnung", 200}});
    }

protected:
    void InitForm() override { HelpContext = 4711; }
};

class MainWorkWindow : public MainWindowTest {};

} // namespace

TEST_F(MainWorkWindow, UnsavedChangesKeepTheProgramOpen) {
    Register<TTeamsForm>("TQVMldTeilnehmerForm");
    Start();
    Wk.Add("Teiln", {{"StBez", "Altdorf 1"}});
    Choose("miMldTeilnehmer");
    const QPointer<QWidget> teams = Main->FindOpenForms()[0];
    auto& form = dynamic_cast<TTeamsForm&>(*teams);
    ASSERT_EQ(form.WorkDB.RecordCount(), 1);

    form.WorkDB.Edit();
    form.WorkDB.FieldByName("StBez").SetValue("Altdorf 2");
    ASSERT_TRUE(form.Geaendert());
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(Main->Close()); // each attempt asks
    EXPECT_EQ(OpenWindows(), "Staffeln");
    form.miPostClick();
    EXPECT_TRUE(Main->Close());
    Settle();
    EXPECT_FALSE(teams);
}

TEST_F(MainWorkWindow, MinimisedWindowIsRestoredFromTheList) {
    Register<TTeamsForm>("TQVMldTeilnehmerForm");
    Start();
    Choose("miMldTeilnehmer");
    const QPointer<QWidget> teams = Main->FindOpenForms()[0];
    Click(dynamic_cast<TTeamsForm&>(*teams).btn_MinForm);
    EXPECT_FALSE(teams->isVisible());
    Click(LineAt(Main->Fenster->fld_OpenWorks, 0)->btnForm);
    EXPECT_TRUE(teams->isVisible());
    Click(LineAt(Main->Fenster->fld_OpenWorks, 0)->btnClose);
    EXPECT_EQ(OpenWindows(), "");
}
