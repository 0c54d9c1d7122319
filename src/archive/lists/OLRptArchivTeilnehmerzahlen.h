// The lists "Archiv - Teilnehmerzahlen": how many runners each club or class has, and all of them.
// They export their clubs and classes as the lists of those do.
#pragma once

#include "archive/lists/OLRptArchivClubs.h"
#include "archive/lists/OLRptArchivKategorien.h"
#include "data/race/ListClub.h"

// Writes the counts of either list. The runners' table is in the order of what they are counted by.
// Texts are native and go into the column of the group's name.
class TArchivZahlen {
public:
    TArchivZahlen(TZNReportWriter& report, TKarteiTable& teilnDB, TFeld nameColumn)
        : report_(report), teilnDB_(teilnDB), nameColumn_(nameColumn) {}

    void BeginWithUngrouped(
        const QString& withoutText); // with a line for those in no group, if there are any
    void WriteCountLine(TReportFelder zeile, int nr);
    void WriteTotals(const QString& groupsText, int allGroups) const;

private:
    int Count(const QVariant& nr);

    TZNReportWriter& report_;
    TKarteiTable& teilnDB_;
    const TFeld nameColumn_;
    int Gesamt = 0; // runners counted
    int lfdNr = 0;  // groups listed
};

class TOLRptArchivTeilnehmerzahlenClubForm : public TOLRptArchivClubsForm {
public:
    explicit TOLRptArchivTeilnehmerzahlenClubForm(QWidget* owner);

protected:
    void BeforeWrite() override { zahlen_.BeginWithUngrouped(NoClubGroupText); }
    void WriteRecord(int clubNr, TGridRecord row) override;
    void AfterWrite() override { zahlen_.WriteTotals("Anzahl Vereine", ClubDB.RecordCount()); }

private:
    TKarteiTable& TeilnDB = AddTable(ArTeiln::Table, ArTeiln::ByClubNr);
    TArchivZahlen zahlen_{ReportWriter, TeilnDB, Feld::Verein};
};

class TOLRptArchivTeilnehmerzahlenKatForm : public TOLRptArchivKategorienForm {
public:
    explicit TOLRptArchivTeilnehmerzahlenKatForm(QWidget* owner);

protected:
    void BeforeWrite() override { zahlen_.BeginWithUngrouped("- ohne Kategorie -"); }
    void WriteRecord(int katNr, TGridRecord row) override;
    void AfterWrite() override { zahlen_.WriteTotals("Anzahl Kategorien", KatDB.RecordCount()); }

private:
    TKarteiTable& TeilnDB = AddTable(ArTeiln::Table, ArTeiln::ByKatNr);
    TArchivZahlen zahlen_{ReportWriter, TeilnDB, Feld::KatLang};
};
