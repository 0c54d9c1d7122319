// Links the competition to an event of ORIS. The club is stored as soon as something is searched
// for; the event only with OK.
#pragma once

#include "services/link/AssignForm.h"
#include "services/link/EventSearchForm.h"
#include "services/oris/OrisGroup.h"

class TOLOrisCfgForm : public TEventSearchForm {
public:
    explicit TOLOrisCfgForm(QWidget* owner);

    TZNTextEdit* fld_OrisOrganisationId;
    TZNTextEdit* fld_OrisClub;
    TZNTextEdit* fld_OrisClubShort;
    TZNCheckbox* fld_ShowAll;
    TOrisGroup* gb_Event;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void AddClubGroup();
    void ShowClub(const TServiceClub& club);
    void WriteLink(); // with the club that is shown
    void StoreOrganisation();
    void btn_OrisClubClick();
    void btn_OrisClick();

    TOMWKDaten& link_ = OMWKDaten();
    TServiceClub club_; // both as they are shown
    TOrisEvent event_;
};
