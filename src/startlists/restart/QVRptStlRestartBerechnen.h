// The run "Startzeiten fuer den Neustart berechnen": stores the starts of the selected legs when
// its button is pressed, and logs what it did.
#pragma once

#include "startlists/lists/StartAuswahl.h"

#include <span>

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
    QStringList NamesOf(std::span<const int> teams); // by their IdNr
    bool FrageFixed(const QString& leg, const std::vector<int>& teams);

    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& ClubDB = Table(Club::Table);
    bool IsInit = true; // the build that every report gets when it opens is still to come
};
