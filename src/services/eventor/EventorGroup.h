// The group box for Eventor. Shows the event, the server, or both.
#pragma once

#include "services/eventor/EMKonst.h"
#include "services/link/EventGroup.h"

class TEventorGroup : public TEventGroup {
public:
    explicit TEventorGroup(const QString& caption) : TEventGroup(caption) {}

    void AddEvent(bool withTyp);
    void AddServerFields(TEventorInstall install, bool isTest);
    void ShowEventorWK(const TEventorEvent& event); // call AddEvent() first

    TZNTextEdit* fld_EvIdNr = nullptr;

private:
    TZNTextEdit* fld_EvWKBez = nullptr;
    TZNTextEdit* fld_EvWKTyp = nullptr;
    TZNTextEdit* fld_EvNzDatum = nullptr;
    TZNTextEdit* fld_EvNullzeit = nullptr;
};
