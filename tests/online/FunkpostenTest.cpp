#include "data/rules/courses/BahnPosten.h"
#include "online/controls/QVRptSpFunkposten.h"
#include "online/controls/QVSpFunkposten.h"
#include "support/finish/LogWindow.h"

using testing::ElementsAre;

namespace {

// H21 runs the simple course 1 on both legs, D21 the forked course 2 on leg 2.
class RadioControls : public LogWindowTest {
protected:
    RadioControls() {
        AddRace(Wk, "H21 AnzL=2 BahnNr1=1 BahnNr2=1 BahnNr3=1\nD21 AnzL=2 BahnNr2=2");
        Wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"AnzL", 1}, {"BahnNr1", 1}});
        Wk.Add("Bahnen", {{"Bez", "Lang"}, {"SimpleModus", true}});
        Wk.Add("Bahnen", {{"Bez", "Gabel"}, {"SimpleModus", false}});
        AddPart(1, {31, 32, 33, 34, 35, 36, 37, 38, 39});
        AddPart(2, {41});
        AddPart(2, {42, 32});
        for (const int code : {32, 39, 42}) Wk.Add("PosBes", {{"CodeNr", code}});
    }

    void AddPart(int bahnNr, const QList<int>& codes) {
        Competition::TValues values{
            {"BahnNr", bahnNr}, {"TbNr", 1}, {"Var", QChar('A' + parts_++)}};
        for (int i = 0; i < codes.size(); ++i)
            values.push_back({BahnTeil::CodeNr(i + 1), codes[i]});
        Wk.Add("BahnTeil", values);
    }
    void Type(const QString& code) {
        Click(Window->fld_CodeNr);
        Press(Window, "Ctrl+A", "Del", code);
    }
    void Create(const QString& code) {
        Type(code);
        Press(Window, "Enter");
    }
    void Edit(int row, const char* column, const QString& text) {
        TZNGridView& view = *Window->tvWorkGridDB;
        ClickAt(&view, view.CellRect(view.RecordAt(row), view.Column(column)).center());
        Press(Window, "F2", "Ctrl+A", text, "Enter");
    }
    QStringList Rows() const {
        const TZNGridView& view = *Window->tvWorkGridDB;
        QStringList rows;
        for (int row = 0; row < view.RowCount(); ++row) {
            QStringList cells;
            for (const char* column : {"Kurz", "LNr", "PNr", "CodeNr", "Bahn"}) {
                cells += view.DisplayText(view.RecordAt(row), view.Column(column));
            }
            rows += cells.join(' ').simplified();
        }
        return rows;
    }

    TQVSpFunkpostenForm* Window = nullptr;

private:
    int parts_ = 0;
};

TEST_F(RadioControls, ACodeGetsARowForEachLegWithThisControl) {
    Window = Open<TQVSpFunkpostenForm>();
    Create("39");
    AnswerNextBox("OK"); // the position depends on the fork
    Create("32");
    EXPECT_THAT(Rows(), ElementsAre("H21 1 2 32 Lang", "H21 1 9 39 Lang", "H21 2 2 32 Lang",
                                    "H21 2 9 39 Lang", "D21 2 32 Gabel"));
    Click(Window->btn_CreateopTyp);
    Picture(Window, "Funkposten");

    auto* const list = Open<TQVRptSpFunkpostenForm>();
    EXPECT_THAT(NewLines(list),
                ElementsAre("op_Finish 9 21", "H21 1 2 32 Lang", "H21 1 9 39 Lang",
                            "H21 2 2 32 Lang", "H21 2 9 39 Lang", "D21 2 32 Gabel"));
    EXPECT_TRUE(list->ReportWriter.HTMLColorZeile[1]); // reading a layout resets it
    list->Close();
    Settle();

    Wk.Set("Kat", 1, {{"BahnNr2", 2}});
    AnswerNextBox("OK");
    Create("39");
    EXPECT_EQ(Rows().filter(" 39 "), QStringList{"H21 1 9 39 Lang"});
}

TEST_F(RadioControls, CorrectingACodeKeepsTheOtherInput) {
    Wk.Add("SpKat", {{"KatNr", 2}, {"LNr", 2}, {"PNr", 1}, {"CodeNr", 42}, {"Text", "Arena"}});
    Window = Open<TQVSpFunkpostenForm>();
    Create("42");
    EXPECT_THAT(Rows(), ElementsAre("D21 2 1 42 Gabel"));
    EXPECT_EQ(Wk.Value("SpKat", Wk.Find("SpKat", "CodeNr", 42), "Text"), "Arena");
}

TEST_F(RadioControls, OnlyKnownCodesAreCreatedOrDeleted) {
    Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 999}});
    Window = Open<TQVSpFunkpostenForm>();
    Create("");
    EXPECT_EQ(Mark(Window), "Geben Sie eine Codenummer ein!");
    Create("999");
    EXPECT_EQ(Mark(Window), "Code-Nr. unbekannt");
    Create("39");
    for (const auto& [code, answer] : {std::pair("39", "Nein"), {"999", "Ja"}}) {
        Type(code);
        AnswerNextBox(answer);
        Click(Window->btn_DeleteFunkposten);
    }
    EXPECT_THAT(Rows(), ElementsAre("H21 1 9 39 Lang", "H21 2 9 39 Lang"));
}

TEST_F(RadioControls, AnEditedRowIsChecked) {
    Window = Open<TQVSpFunkpostenForm>();
    Create("39");
    Edit(0, "CodeNr", "42");
    EXPECT_EQ(Mark(Window), "Die Codenr. ist nicht in der Bahn enthalten.");
    EXPECT_FALSE(Window->btn_CreateopTyp->isEnabled());
    Press(Window, "Esc");
    Edit(0, "CodeNr", "38");
    Edit(0, "Text", "Arena");
    EXPECT_FALSE(Window->Geaendert());
    EXPECT_EQ(Wk.Value("SpKat", 1, "CodeNr"), 38);

    Wk.Set("Kat", 1, {{"AnzL", 1}});
    Edit(1, "Text", "Arena");
    EXPECT_EQ(Mark(Window), "Anzahl Strecken dieser Kategorie: 1");
    Press(Window, "Esc");
}

TEST_F(RadioControls, StationsGetTheNextUnusedCodeOfTheirType) {
    Wk.Add("SpKat", {{"KatNr", -1}, {"LNr", -1}, {"PNr", 1}, {"CodeNr", 19}});
    Window = Open<TQVSpFunkpostenForm>();
    for (const int entry : {1, 2, 0, 0}) {
        Window->fld_OpTyp->setCurrentIndex(entry);
        Click(Window->btn_CreateopTyp);
    }
    EXPECT_EQ(Mark(Window), "Code-Nr. schon vorhanden");
    Press(Window, "Enter");
    EXPECT_TRUE(Window->Geaendert());
    Press(Window, "F2", "Ctrl+A", "11", "Enter");
    EXPECT_THAT(Rows(), ElementsAre("op_Start 1 19", "op_Start 1 20", "op_Start 1 11",
                                    "op_Clear 2 1", "op_Check 3 2"));
}

TEST_F(RadioControls, ClosingStoresTheDazeFinishCodesAndNoOtherSetting) {
    TQVWKDaten& wk = Wk.Daten();
    wk.ChipSystem = TChipSystem::Daze;
    wk.ChipOptions.ZielpostenTyp = 1;
    wk.ChipOptions.DazeZielCodeNr = {250, 251, 252};
    wk.WriteWKCfg(0);
    Window = Open<TQVSpFunkpostenForm>();
    Create("39"); // the ninth control
    Click(Window->btn_CreateopTyp);
    Click(Window->btn_CreateopTyp);
    wk.Bez = "not what another PC has stored";
    Window->Close();
    Settle();
    wk.ReadWKCfg();
    EXPECT_THAT(wk.ChipOptions.DazeZielCodeNr, ElementsAre(21, 22, -1));
    EXPECT_EQ(wk.Bez, "Pokal");
}

} // namespace
