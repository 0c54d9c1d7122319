// The list "Vereine": the clubs, each followed by those of its addresses that are wanted.
#pragma once

#include "reports/window/BaseReport.h"
#include "tables/engine/KarteiTable.h"

class TQVRptMldClubsForm : public TBaseReportForm {
public:
    explicit TQVRptMldClubsForm(QWidget* owner);

    TZNGroupbox* gb_Adressen;
    TZNCheckbox* fld_ShowAdresse1;
    TZNCheckbox* fld_ShowAdresse2;
    TZNCheckbox* fld_ShowAdresse3;

    void OpenTables() override;
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int clubNr) override;
    void WriteLabelFields(int clubNr) override;

protected:
    void InitForm() override;
    void DefineLabelFields() override;
    void ReadSettings() override;
    void WriteSettings() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    void SetListTitel() override;
    void WriteRecord(int clubNr, TGridRecord row) override;

private:
    std::vector<int> GetAdressTypen() const; // that are wanted
    bool LoadClub(ILabelFields& felder, int clubNr);
    // Of the club that ClubDB stands on; returns the address's number, 0 without one.
    int LoadAdresse(ILabelFields& felder, int typ, int index);

    TKarteiTable AuswClubDB{{}, "Club"};
    TKarteiTable ClubDB{{}, "Club"};
    TKarteiTable AdressDB{{}, "Adress"};
};
