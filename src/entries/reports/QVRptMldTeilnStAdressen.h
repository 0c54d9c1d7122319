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
    void FillMemAuswahl() override;

private:
    void DefineAuswahl();

    TKarteiTable& AdressDB = AddTable(Adress::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
};
