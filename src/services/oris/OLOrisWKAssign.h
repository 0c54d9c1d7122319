// Lets the user choose an event from the list of ORIS, sorted by date.
#pragma once

#include "imports/ImportLine.h"
#include "services/link/AssignForm.h"
#include "services/oris/OMWKDaten.h"

class TOLOrisWKAssignForm : public TAssignForm {
public:
    explicit TOLOrisWKAssignForm(QWidget* owner);

    void InitWKListe(const std::vector<TImportLine>& lines); // of TXMLImportOrisEvents
    std::optional<TOrisEvent> Choose() { return ChooseOf(events_); }

private:
    std::vector<TOrisEvent> events_;
};
