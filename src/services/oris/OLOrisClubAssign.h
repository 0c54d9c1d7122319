// The choice among the clubs of ORIS, without the foreign ones.
#pragma once

#include "imports/ImportLine.h"
#include "services/link/AssignForm.h"

class TOLOrisClubAssignForm : public TClubAssignForm {
public:
    explicit TOLOrisClubAssignForm(QWidget* owner);

    void InitClubListe(const std::vector<TImportLine>& clubs); // of TXMLImportIOFClub
};
