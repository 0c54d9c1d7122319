// The run "Startzeiten fuer den Neustart berechnen": stores the starts of the selected legs when
// its button is pressed, and logs what it did.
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
    // By start number; a text for each team's IdNr stands behind its name.
    QStringList TeamNamesWithTexts(const std::map<int, QString>& teams);
    std::map<int, QString> TextsOf(const std::vector<TChangedStart>& starts);
    // Those of the class who won't come in by the gaps of the results.
    std::map<int, QString> TeamsWithStrafOrGutZeit(int katNr);
    void WriteTeamNames(const char* text, const std::map<int, QString>& teams);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    bool IsInit = true; // the build that every report gets when it opens is still to come
};
