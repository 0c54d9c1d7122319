// The lists "Teilnehmerzahlen": how many teams and runners each club or class has, and all of them.
#pragma once

#include "entries/reports/QVRptMldClubs.h"
#include "entries/reports/QVRptMldKategorien.h"
#include "entries/rules/Meldungen.h"

// A blank line, and below it one whose native text goes into that column.
void WriteTotalLine(TZNReportWriter& report, TFeld column, const QString& text,
                    const QString& anzahl, const QString& laeufer = {});

// The counts of one build of either list.
class TTeilnehmerzahlen {
public:
    TTeilnehmerzahlen(TDataSet& katDB, TDataSet& clubDB, TDataSet& teilnDB, TDataSet& teilnStDB)
        : Meldungen(katDB, clubDB, teilnDB, &teilnStDB) {}

    const TMeldungen Meldungen;

    // Puts the counts of these teams into the line of their group, and that into the report. Those
    // in no group have no number.
    void WriteCountLine(TReportFelder zeile, int idNr, const TMldStaffeln& staffeln);
    // The texts go into that column; groupsText is native.
    void WriteTotals(TZNReportWriter& report, TFeld column, const QString& groupsText,
                     int allGroups) const;

private:
    int staffeln_ = 0, laeufer_ = 0, groups_ = 0;
};

class TQVRptMldTeilnehmerzahlenClubForm : public TQVRptMldClubsForm {
public:
    explicit TQVRptMldTeilnehmerzahlenClubForm(QWidget* owner);

protected:
    void BeforeWrite() override { zahlen_.emplace(KatDB, ClubDB, TeilnDB, TeilnStDB); }
    void WriteRecord(int clubNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    std::optional<TTeilnehmerzahlen> zahlen_;
};

class TQVRptMldTeilnehmerzahlenKatForm : public TQVRptMldKategorienForm {
public:
    explicit TQVRptMldTeilnehmerzahlenKatForm(QWidget* owner);

protected:
    void BeforeWrite() override { zahlen_.emplace(KatDB, ClubDB, TeilnDB, TeilnStDB); }
    void WriteRecord(int katNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    std::optional<TTeilnehmerzahlen> zahlen_;
};
