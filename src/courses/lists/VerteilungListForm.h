// What the list of the distribution and its check share: the selection of teams, and their line.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "reports/window/ListForm.h"

// Stands where a runner has no combination, to be filled in by hand.
inline const QString KombiPlaceholder(20, '.');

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
