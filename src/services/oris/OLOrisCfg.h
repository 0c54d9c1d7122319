// Links the competition to an event in ORIS. A search already stores the club.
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
    void WriteLink(); // with the shown club
    void StoreOrganisation();
    void btn_OrisClubClick();
    void btn_OrisClick();

    TOMWKDaten& link_ = OMWKDatenOrAbort();
    TServiceClub club_; // club and event as the dialog shows them
    TOrisEvent event_;
};
