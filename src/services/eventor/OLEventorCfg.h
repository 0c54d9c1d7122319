// Links the competition to an event in Eventor. A search for events stores the login and club, even
// if the user then cancels.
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
    void SetClub(const TServiceClub& club);

    void CheckLoginFields(bool withOrganisation); // shows an error if a field is empty
    void StoreLogin(bool withOrganisation);
    void btn_EvClubClick();
    void btn_EventorClick();

    TEMWKDaten& link_ = EMWKDatenOrAbort();
    TServiceClub club_; // as shown in the dialog
    TEventorEvent event_;
};
