// Lets the user choose a club in ORIS. Foreign clubs are left out.
#pragma once

#include "imports/ImportLine.h"
#include "services/link/AssignForm.h"

class TOLOrisClubAssignForm : public TClubAssignForm {
public:
    explicit TOLOrisClubAssignForm(QWidget* owner);

    void InitClubListe(const std::vector<TImportLine>& clubs); // of TXMLImportIOFClub
};
