// Counts for each class the teams that are entered, have started, have finished or have no result.
#pragma once

#include "reports/window/ListForm.h"
#include "results/rules/Statistik.h"

class TQVRptErgStatistikForm : public TListForm {
public:
    explicit TQVRptErgStatistikForm(QWidget* owner);

    QString GetCSVHeader() override;
    QString GetCSVRecord(int katNr) override;

protected:
    void WriteAll() override;

private:
    struct TZeile {
        QString KatKurz, KatLang;
        TErgStatistik Anzahl = {};
    };
    void WriteZeile(int layout, int katNr, const TZeile& zeile);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    std::map<int, TZeile> zeilen_; // of the last build, by class
};
