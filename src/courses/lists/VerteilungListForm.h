// What the list of the distribution and its check share: the selection of teams, and their line.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "reports/window/ListForm.h"

// Stands where a runner has no combination, to be filled in by hand.
inline const QString KeineKombi(20, '.');

class TVerteilungListForm : public TListForm {
public:
    void OpenTables() override;

protected:
    TVerteilungListForm(QWidget* owner, const char* name, const QString& title, int reportId);

    void BeforeWrite() override;
    void AppendAuswahlRows() override;
    TZNGridColumn* GetZeitColumn() override;

    // Of the team that TeilnDB stands on
    QString GetStaffelText();         // also says that it is out of competition
    const TKatBahnen* AktKat() const; // null when it isn't there
    int AktBahnNr(int leg) const;

    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& ClubDB = Table(Club::Table);
    TKarteiTable& BahnenDB = Table(Bahnen::Table);
    TKarteiTable& BahnTeilDB = Table(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TBahnDefs bahnen_;
    TKatBahnenListe kats_;

private:
    int GetStartZ1(const QVariant& katNr);
};
