// Views, settings and layouts of the entry window.
#include "support/entries/EntryWindow.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/IniFile.h"

namespace {

class EntryWindow : public EntryTest {
protected:
    EntryWindow() {
        const int h21 = AddKat("H21", 3);
        const int d21 = AddKat("D21", 3);
        const int bern = AddClub("Bern");
        const int altdorf = AddClub("Altdorf");
        for (const auto& [kat, club] : {std::pair{h21, altdorf}, {d21, altdorf}, {d21, bern}}) {
            wk.Add("Teiln", {{"KatNr", kat}, {"ClubNr", club}, {"IstStartgeld", 20.0}});
        }
    }
    QString VisibleColumns() const {
        QStringList fields;
        for (const TZNGridColumn* column : View().VisibleColumns()) fields += column->FieldName();
        return fields.join(' ');
    }
    QString Rows(const QString& column) const {
        QStringList texts;
        for (int row = 0; row < View().RowCount(); ++row) {
            texts += View().IsGroupRow(row)
                         ? "[" + View().GroupText(row) + "]"
                         : View().DisplayText(View().RecordAt(row), View().Column(column));
        }
        return texts.join(", ");
    }
};

} // namespace

TEST_F(EntryWindow, OtherViewsFocusTheTeamsClubAndClass) {
    Open();
    Press(window, "Down", "Down"); // D21, Bern
    GoTo(TQVMldTeilnehmerForm::vwClub);
    EXPECT_EQ(View().FocusedValue("Ort"), "Bern");
    EXPECT_FALSE(window->BottomPanel->isVisible());
    GoTo(TQVMldTeilnehmerForm::vwTeiln);
    GoTo(TQVMldTeilnehmerForm::vwKat);
    EXPECT_EQ(View().FocusedValue("KatKurz"), "D21");
    GoTo(TQVMldTeilnehmerForm::vwTeiln);
    EXPECT_TRUE(window->BottomPanel->isVisible());
    Press(window, "Ins"); // new record without runners
    EXPECT_FALSE(window->BottomPanel->isVisible());
}

TEST_F(EntryWindow, ViewsCanBeSelectedWithKeys) {
    const auto goTo = [this](const QString& arrow) {
        for (int k = 0; k < 40 && !window->WorkTabs->hasFocus(); ++k) Press(window, "Tab");
        Press(window, arrow);
        return window->View();
    };
    Open();
    EXPECT_EQ(goTo("Right"), TQVMldTeilnehmerForm::vwClub);
    Press(window, "Ins", "Tab", "Cham", "Enter", "Esc");
    EXPECT_EQ(goTo("Right"), TQVMldTeilnehmerForm::vwKat);
    Press(window, "Ins", "Tab", "H45", "Enter", "Esc");
    EXPECT_EQ(goTo("Left"), TQVMldTeilnehmerForm::vwClub);
    EXPECT_EQ(Stored("Club", "Ort") + "; " + Stored("Kat", "KatKurz"),
              "Bern, Altdorf, Cham; H21, D21, H45");
}

TEST_F(EntryWindow, TheNextViewCanBeSelectedFromTheRunners) {
    Open();
    Press(window, "F8", "Ctrl+Tab", "Ctrl+Tab", "Ins", "Tab", "H45", "Enter", "Ctrl+Tab");
    EXPECT_EQ(window->View(), TQVMldTeilnehmerForm::vwTeiln);
    EXPECT_EQ(Stored("Kat", "KatKurz"), "H21, D21, H45");
}

TEST_F(EntryWindow, ViewCannotBeLeftWithUnsavedChanges) {
    Open();
    Type("StBez", "x");
    EXPECT_FALSE(window->WorkTabs->isTabVisible(TQVMldTeilnehmerForm::vwClub));
    EXPECT_FALSE(window->close());
    EXPECT_TRUE(Marks().join("").startsWith("Bitte Aenderungen Speichern"));
    Press(window, "Esc");
    EXPECT_TRUE(window->WorkTabs->isTabVisible(TQVMldTeilnehmerForm::vwClub));
}

TEST_F(EntryWindow, SettingsAreRestored) {
    AppCfg().UseArchivKat = true;
    Open();
    EXPECT_FALSE(AppCfg().UseArchivKat);
    Click(window->fld_MldSetBezahlt);
    Click(window->fld_ArchivQuickLoad);
    ReOpen();
    EXPECT_TRUE(window->fld_MldSetBezahlt->isChecked());
    EXPECT_TRUE(window->fld_ArchivQuickLoad->isChecked());
    Press(window, "Ins");
    EXPECT_EQ(View().FocusedValue("Bezahlt"), true);
}

// The user may open another competition in between.
TEST_F(EntryWindow, OptionsAreStoredForEachCompetition) {
    const QDateTime day = wk.Daten().NzDatum;
    const auto ticks = [this] {
        return QList{window->fld_MldSetBezahlt->isChecked(), window->fld_MldUseStgAdd->isChecked(),
                     window->fld_SetArchivGemietet->isChecked()};
    };
    Open();
    Click(window->fld_MldSetBezahlt);
    Click(window->fld_MldUseStgAdd);
    Click(window->fld_SetArchivGemietet);
    const IniFile kept(GetFormIniDateiName(2010)); // stored immediately, in case of a crash
    for (const char* key : {"SetPaid", "UseSurCharge", "SetRented"}) {
        EXPECT_TRUE(kept.ReadBool(wk.Daten().WKIdentity(), key, false)) << key;
    }
    Close();
    wk.Daten().NzDatum = day.addYears(-1);
    Open();
    EXPECT_THAT(ticks(), testing::Each(false));
    Close();
    wk.Daten().NzDatum = day;
    Open();
    EXPECT_THAT(ticks(), testing::Each(true));
}

// The amount of the surcharge applies to all PCs, but each PC decides whether to add it.
TEST_F(EntryWindow, EachPCHasItsOwnOptionForTheSurcharge) {
    Open();
    Click(window->fld_MldUseStgAdd);
    TQVWKDaten other;
    other.Create(wk.Verz());
    other.StgAdd = 10;
    other.WriteWKCfg(2010);
    Press(window, "Ins");
    EXPECT_EQ(window->fld_StgAdd->Value().toDouble(), 10);
    EXPECT_TRUE(window->fld_MldUseStgAdd->isChecked());
}

// While the window is open, another PC changes settings. When the window closes, the only setting
// that it writes is the surcharge, and only if the user has changed it in this window.
TEST_F(EntryWindow, ClosingKeepsSettingsOfOtherPCs) {
    const auto change = [this](const Competition::TValues& values) {
        TKarteiTable cfg = wk.Table("WKCfg");
        cfg.Open();
        cfg.Edit();
        for (const auto& [field, value] : values) cfg.FieldByName(field).SetValue(value);
        cfg.Post();
    };
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    window->fld_StgAdd->setFocus();
    Press(window->fld_StgAdd, "Home", "Shift+End", "12");
    change({{"WKBez", "Anderer Pokal"}});
    Close();
    EXPECT_EQ(Stored("WKCfg", "WKBez;WKStgAdd"), "Anderer Pokal 12");

    Open();
    change({{"WKStgAdd", 33.0}});
    Close();
    EXPECT_EQ(Stored("WKCfg", "WKBez;WKStgAdd"), "Anderer Pokal 33");
}

TEST_F(EntryWindow, TeamsAreGroupedByClubOrClass) {
    Open();
    Click(window->miWorkGridLayout);
    window->fld_GroupBy->setFocus();
    Press(window, "Down");
    EXPECT_EQ(Rows("IdNr"), "[Verein: Bern], 3, [Verein: Altdorf], 1, 2");
    window->fld_GroupBy->setFocus();
    Press(window, "Down");
    EXPECT_EQ(Rows("IdNr"), "[Kategorie: H21], 1, [Kategorie: D21], 2, 3");
    window->fld_GroupBy->setFocus();
    Press(window, "Home");
    EXPECT_EQ(Rows("IdNr"), "1, 2, 3");
}

TEST_F(EntryWindow, RefreshShowsEntriesOfOtherPCs) {
    Open();
    const int cham = AddClub("Cham");
    wk.Add("Teiln", {{"KatNr", 1}, {"ClubNr", cham}});
    Press(window, "F5");
    EXPECT_EQ(Rows("ClubNr"), "Altdorf, Altdorf, Bern, Cham");
}

TEST_F(EntryWindow, ContinuesAfterALockConflict) {
    Open();
    Type("StBez", "x"); // is lost
    AnswerNextBox("Enter");
    ShowKarteiError(window, EKarteiEngineError(10223, {.TableName = "Teiln"}), {});
    EXPECT_FALSE(window->WorkDB.Active());
    Settle();
    EXPECT_EQ(Rows("ClubNr"), "Altdorf, Altdorf, Bern");
    Type("StBez", "Altdorf 1", "Enter");
    EXPECT_EQ(wk.Value("Teiln", 1, "StBez"), "Altdorf 1");
}

TEST_F(EntryWindow, ColumnsDependOnTheTypeOfEntries) {
    Open();
    for (const bool isNachmeldung : {false, true}) {
        window->SetColumnLayout(isNachmeldung);
        EXPECT_EQ(VisibleColumns(), isNachmeldung
                                        ? "IdNr StartNr KatNr StBez ClubNr IstStartgeld Bezahlt"
                                        : "IdNr KatNr StBez ClubNr IstStartgeld");
    }
}

TEST_F(EntryWindow, WarnsIfTheCompetitionIsOver) {
    for (const int days : {0, 365}) {
        wk.Daten().NzDatum = QDateTime::currentDateTime().addDays(-days);
        wk.Daten().WriteWKCfg(0);
        Open();
        const QWidget* const notice = FindPart(window, "ZNMessageDlgForm");
        EXPECT_EQ(notice != nullptr, days > 0);
        Free();
    }
}
