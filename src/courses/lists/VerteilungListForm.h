// Base of the lists "Bahnverteilung" and "Bahnverteilung pruefen".
#pragma once

#include "courses/rules/BahnDefs.h"
#include "reports/window/ListForm.h"

// Printed for a missing forking, which can be filled in by hand.
inline const QString KombiPlaceholder(20, '.');

class TVerteilungListForm : public TListForm {
public:
    void OpenTables() override;

protected:
    TVerteilungListForm(QWidget* owner, const char* name, const QString& title, int reportId);

    void BeforeWrite() override;
    void FillMemAuswahl() override;
    TZNGridColumn* GetZeitColumn() override;

    // These functions refer to the current team of TeilnDB.
    QString GetStaffelText();         // with a note if the team is out of competition
    const TKatBahnen* AktKat() const; // nullptr if the class doesn't exist
    int AktBahnNr(int leg) const;

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TBahnDefs bahnen_;
    TKatBahnenListe kats_;

private:
    int GetStartZ1(const QVariant& katNr);
};
