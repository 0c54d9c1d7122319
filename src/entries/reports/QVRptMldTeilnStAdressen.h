// The list "Adressen Teilnehmer": the runners who have an address.
#pragma once

#include "reports/window/ListForm.h"

class TQVRptMldTeilnStAdressenForm : public TListForm {
public:
    explicit TQVRptMldTeilnStAdressenForm(QWidget* owner);

    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    void AppendAuswahlRows() override;

private:
    void DeclareAuswahl();

    TKarteiTable& AdressDB = Table(Adress::Table);
    TKarteiTable& ClubDB = Table(Club::Table);
    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table);
};
