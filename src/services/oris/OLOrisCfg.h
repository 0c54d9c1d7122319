// Links the competition to an event in ORIS. A search for events stores the chosen club, even if
// the user then cancels.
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
    void SetClub(const TServiceClub& club);
    void StoreOrisLink(); // with the shown club
    void StoreOrganisation();
    void btn_OrisClubClick();
    void btn_OrisClick();

    TOMWKDaten& link_ = OMWKDatenOrAbort();
    TServiceClub club_; // as shown in the dialog
    TOrisEvent event_;
};
