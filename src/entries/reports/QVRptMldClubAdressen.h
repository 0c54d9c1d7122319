// The list "Adressen Vereine", with a line for each address of a club.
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

    void FillMemAuswahl() override;
    bool LocateRecord(int idNr) override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    // An address of a club, and its type (1 to 3). ClubNr is Null if the address isn't in the
    // selection.
    struct TClubAdresse {
        int IdNr = 0;
        QVariant ClubNr = {};
        int AdressTyp = 0;
    };
    bool LocateAdresseAndClub(const TClubAdresse& adresse);
    void DefineAuswahl();

    TKarteiTable& ClubDB;
    TKarteiTable& AdressDB;
    QHash<int, TClubAdresse> adressen_; // by IdNr: the first row of each address in the selection
    int adressTyp_ = 0;                 // of the address found last
};
