// The report "Startzeiten fuer den Neustart berechnen". Its button calculates and stores the starts
// of the selected legs, and the report logs the result.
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
    // Returns the names sorted by start number. `teams` has a text for each team's IdNr, which is
    // appended to the name.
    QStringList TeamNamesWithTexts(const std::map<int, QString>& teams);
    std::map<int, QString> TextsOf(const std::vector<TChangedStart>& starts);
    // Returns the teams of the class with a penalty or credit. The starts don't include these, so
    // the order at the finish isn't the final result for such teams.
    std::map<int, QString> TeamsWithStrafOrGutZeit(int katNr);
    void WriteTeamNames(const char* text, const std::map<int, QString>& teams);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    bool IsInit = true; // ignores the first refresh, which every report gets when it opens
};
