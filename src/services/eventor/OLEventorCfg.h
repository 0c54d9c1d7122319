// Links the competition to an event of Eventor. Installation, login and club are stored as soon as
// something is searched for; the event only with OK.
#pragma once

#include "services/eventor/EMWKDaten.h"
#include "services/eventor/EventorGroup.h"
#include "services/link/AssignForm.h"
#include "services/link/EventSearchForm.h"

class TOLEventorCfgForm : public TEventSearchForm {
public:
    explicit TOLEventorCfgForm(QWidget* owner);

    TZNCombobox* fld_EvInstallId;
    TZNCheckbox* fld_UseTestEventor;
    TZNTextEdit* fld_Username;
    TZNPasswordEdit* fld_Password;
    TZNTextEdit* fld_EvOrganisationId;
    TZNTextEdit* fld_EvClub;
    TEventorGroup* gb_Event;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void AddInstallationGroup();
    void AddLoginGroup();
    TEventorInstall ChosenInstallation() const;
    void fld_EvInstallIdChange();
    void ShowClub(const TServiceClub& club);

    void CheckLogin(bool withOrganisation); // that nothing is missing
    void StoreLogin(bool withOrganisation);
    void btn_EvClubClick();
    void btn_EventorClick();

    TEMWKDaten& link_ = EMWKDaten();
    TServiceClub club_; // both as they are shown
    TEventorEvent event_;
};
