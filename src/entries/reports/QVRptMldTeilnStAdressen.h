// The list "Adressen Teilnehmer": the runners who have an address.
#pragma once

#include "reports/window/BaseReport.h"
#include "tables/engine/KarteiTable.h"
#include "tables/memory/MemTable.h"

class TQVRptMldTeilnStAdressenForm : public TBaseReportForm {
public:
    explicit TQVRptMldTeilnStAdressenForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    void InitForm() override;
    void DefineLabelFields() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    // The tables go to the runner, his address, his team and its club; false when one is missing.
    bool FindTeilnSt(int idNr);
    bool FindAdresseAndTeiln(); // of the runner that TeilnStDB stands on
    // Of those that the tables stand on.
    void LoadTeilnSt(ILabelFields& felder);
    void AppendTeilnSt();

    TMemTable AuswMemDB;
    TKarteiTable AdressDB{{}, "Adress"};
    TKarteiTable ClubDB{{}, "Club"};
    TKarteiTable KatDB{{}, "Kat"};
    TKarteiTable TeilnDB{{}, "Teiln"};
    TKarteiTable TeilnStDB{{}, "TeilnSt"};
};
