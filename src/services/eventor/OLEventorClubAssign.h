// The choice among the organisations in which the user has a role at Eventor.
#pragma once

#include "imports/ImportLine.h"
#include "services/link/AssignForm.h"

class TOLEventorClubAssignForm : public TClubAssignForm {
public:
    explicit TOLEventorClubAssignForm(QWidget* owner);

    // The lines of TXMLImportIOFClub, and that of TXMLImportEventorAuthenticate.
    void InitClubListe(const std::vector<TImportLine>& clubs, const TImportLine& roles);
};
