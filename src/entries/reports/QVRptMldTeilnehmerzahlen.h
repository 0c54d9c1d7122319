// The lists "Teilnehmerzahlen": the numbers of teams and runners of each club or class, and the
// totals.
#pragma once

#include "entries/reports/QVRptMldClubs.h"
#include "entries/reports/QVRptMldKategorien.h"
#include "entries/rules/Meldungen.h"

// Writes a blank line, then a line with `text` (in German) in `column`.
void WriteTotalLine(TZNReportWriter& report, TFeld column, const QString& text,
                    const QString& anzahl, const QString& laeufer = {});

// Counts teams and runners for the lists by club and by class.
class TTeilnehmerzahlen {
public:
    TTeilnehmerzahlen(TDataSet& katDB, TDataSet& clubDB, TDataSet& teilnDB, TDataSet& teilnStDB)
        : Meldungen(katDB, clubDB, teilnDB, &teilnStDB) {}

    const TMeldungen Meldungen;

    // Completes a club's or class's line with the numbers of teams and runners, and writes it. idNr
    // is TReportZeile::KeinSatz for teams without a club.
    void WriteCountLine(TReportFelder zeile, int idNr, const TMldStaffeln& staffeln);
    // Writes the totals, with their texts in `column`. Pass groupsText in German, since the
    // function translates it.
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
