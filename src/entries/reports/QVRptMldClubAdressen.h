// The list "Adressen Vereine": the addresses of all clubs, one for each line.
#pragma once

#include "entries/reports/ClubAdressen.h"
#include "reports/window/ListForm.h"

class TQVRptMldClubAdressenForm : public TListForm {
public:
    explicit TQVRptMldClubAdressenForm(QWidget* owner);

    TZNCheckCombobox* fld_SelectAdressTyp;

    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    TQVRptMldClubAdressenForm(QWidget* owner, const char* name, const TClubTables& tables);

    void AppendAuswahlRows() override;
    bool LocateRecord(int idNr) override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    // Whose address it is, and which of his. ClubNr is Null when it isn't in the selection.
    struct TClubAdresse {
        int IdNr = 0;
        QVariant ClubNr = {};
        int AdressTyp = 0;
    };
    bool LocateAdresse(const TClubAdresse& adresse); // the tables go to it and its club
    void DeclareAuswahl();

    TKarteiTable& ClubDB;
    TKarteiTable& AdressDB;
    QHash<int, TClubAdresse> adressen_; // the first row of each address in the selection
    int adressTyp_ = 0;                 // of the address found last
};
