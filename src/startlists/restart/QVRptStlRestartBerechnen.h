// The report "Startzeiten fuer den Neustart berechnen". Its button calculates and stores the starts
// of the selected legs.
#pragma once

#include "startlists/lists/StartAuswahl.h"
#include "startlists/rules/Neustart.h"

#include <map>

class TQVRptStlRestartBerechnenForm : public TStartAuswahlForm {
public:
    explicit TQVRptStlRestartBerechnenForm(QWidget* owner);

    TZNButton* btn_Start;

    void EnableControls(bool enable) override;

protected:
    void RestoreSelections() override { SelectAuswahlRows({}); }
    void AfterVisible() override { IsInit = false; }
    void RefreshReport() override;
    void BeforeWrite() override;
    void WriteRecord(int, TGridRecord row) override;
    void AfterWrite() override;

private:
    // Returns the names of the teams by bib number, each followed by the text that `textByIdNr`
    // has for the team.
    QStringList TeamNamesWithTexts(const std::map<int, QString>& textByIdNr);
    std::map<int, QString> TextsOf(const std::vector<TChangedStart>& starts);
    // Returns the IdNrs of the teams with a penalty or credit. The calculated starts ignore both,
    // so the order at the finish isn't the final result.
    std::vector<int> TeamsWithStrafOrGutZeit(int katNr);
    void WriteTeamsAsError(const char* error, const std::map<int, QString>& textByIdNr);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    bool IsInit = true; // ignores the refresh that every report gets when it opens
};
