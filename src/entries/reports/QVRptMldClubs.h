// The list "Vereine": each club, followed by its addresses of the selected types.
#pragma once

#include "entries/reports/ClubAdressen.h"
#include "reports/window/ListForm.h"

class TQVRptMldClubsForm : public TListForm {
public:
    explicit TQVRptMldClubsForm(QWidget* owner);

    TZNGroupbox* gb_Adressen;
    TZNCheckbox* fld_ShowAdresse1;
    TZNCheckbox* fld_ShowAdresse2;
    TZNCheckbox* fld_ShowAdresse3;

    QString GetCSVHeader() override;
    QString GetCSVRecord(int clubNr) override;
    void WriteLabels() override;
    void WriteLabelFields(int clubNr) override;

protected:
    TQVRptMldClubsForm(QWidget* owner, const char* name, const TClubTables& tables = {});

    void DefineLabelFields() override;
    void SetListTitel() override;
    void WriteRecord(int clubNr, TGridRecord row) override;

    TKarteiTable& ClubDB;
    QString CSVId = "0004"; // the layout of its CSV files

private:
    TZNCheckbox* AddAdressCheckbox(const char* name, int typ);
    std::vector<int> SelectedAdressTypen() const; // by the checkboxes
    bool GetsLabel(int clubNr);

    TKarteiTable& AdressDB;
    int adressTyp_ = 1; // of the address that is being written
};
