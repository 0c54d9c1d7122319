// The lists "Archiv - Teilnehmerzahlen": the number of runners in each club or class, and the
// total. They are exported like the lists of clubs and classes.
#pragma once

#include "archive/lists/OLRptArchivClubs.h"
#include "archive/lists/OLRptArchivKategorien.h"
#include "data/race/ListClub.h"

// Writes the number of runners in each club or class. teilnDB must be sorted by club or class.
// nameColumn is for captions such as "Gesamt".
class TArchivZahlen {
public:
    TArchivZahlen(TZNReportWriter& report, TKarteiTable& teilnDB, TFeld nameColumn)
        : report_(report), teilnDB_(teilnDB), nameColumn_(nameColumn) {}

    // Writes a line for the runners without a club or class, if there are any.
    void BeginWithUngroupedLine(const QString& withoutText);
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
    void BeforeWrite() override { zahlen_.BeginWithUngroupedLine(NoClubGroupText); }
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
    void BeforeWrite() override { zahlen_.BeginWithUngroupedLine("- ohne Kategorie -"); }
    void WriteRecord(int katNr, TGridRecord row) override;
    void AfterWrite() override { zahlen_.WriteTotals("Anzahl Kategorien", KatDB.RecordCount()); }

private:
    TKarteiTable& TeilnDB = AddTable(ArTeiln::Table, ArTeiln::ByKatNr);
    TArchivZahlen zahlen_{ReportWriter, TeilnDB, Feld::KatLang};
};
