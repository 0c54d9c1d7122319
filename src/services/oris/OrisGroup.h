#pragma once

#include "services/link/EventGroup.h"
#include "services/oris/OMWKDaten.h"

class TOrisGroup : public TEventGroup {
public:
    TOrisGroup();

    void ShowOrisWK(const TOrisEvent& event);

    TZNTextEdit* fld_OrisIdNr;

private:
    TZNTextEdit* fld_OrisWKBez;
    TZNTextEdit* fld_OrisNzDatum;
    TZNTextEdit* fld_OrisWKTyp;
    TZNTextEdit* fld_OrisSportId;
};
