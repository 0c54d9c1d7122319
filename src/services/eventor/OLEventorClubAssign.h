// Lets the user choose one of the organisations in which he has a role in Eventor.
#pragma once

#include "imports/ImportLine.h"
#include "services/link/AssignForm.h"

class TOLEventorClubAssignForm : public TClubAssignForm {
public:
    explicit TOLEventorClubAssignForm(QWidget* owner);

    // `clubs` comes from TXMLImportIOFClub, `roles` from TXMLImportEventorAuthenticate.
    void InitClubListe(const std::vector<TImportLine>& clubs, const TImportLine& roles);
};
