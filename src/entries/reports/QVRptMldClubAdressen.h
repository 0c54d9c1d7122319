// The list "Adressen Vereine": the addresses of all clubs, one for each line.
#pragma once

#include "reports/window/BaseReport.h"
#include "tables/engine/KarteiTable.h"
#include "tables/memory/MemTable.h"

class TQVRptMldClubAdressenForm : public TBaseReportForm {
public:
    explicit TQVRptMldClubAdressenForm(QWidget* owner);

    TZNCheckCombobox* fld_SelectAdressTyp;

    void OpenTables() override;
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    void InitForm() override;
    void DefineLabelFields() override;
    void ReadSettings() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    // Whose address it is, and which of his. ClubNr is Null when it isn't in the selection.
    struct TClubAdresse {
        QVariant ClubNr;
        int AdressTyp = 0;
    };
    TClubAdresse FindAdresse(int idNr);
    bool LoadAdresse(ILabelFields& felder, int idNr, const TClubAdresse& adresse);

    void AppendAdresse(int typ); // of the club that ClubDB stands on
    void fld_SelectAdressTypCloseUp();

    TMemTable MemDB;
    TKarteiTable ClubDB{{}, "Club"};
    TKarteiTable AdressDB{{}, "Adress"};
};
