// An event of a service without a login. A token or key that the organiser copies from the service
// identifies the event and allows uploads.
#pragma once

#include "framework/basics/WKZeit.h"
#include "services/link/EventGroup.h"

struct TApiKeyEvent {
    static constexpr int KeyLength = 96, TextLength = 60;

    int IdNr = -1; // 0 or less: no event
    QString Bez, Typ, Organiser, Location;
    QDate NzDatum;
    int NullZeit = Zeit::Keine;

    void SetNullZeit(QTime start); // in whole seconds; 0 if `start` is invalid
};

class TApiKeyEventGroup : public TEventGroup {
public:
    struct TKind {
        const char* Service;
        const char* OrganiserCaption;
        bool HasLocation;
        const char* NoIdText;
    };
    TApiKeyEventGroup(const TKind& kind, bool isStaging);

    void ShowApiKeyEvent(const TApiKeyEvent& event);

    TZNTextEdit* fld_WebWKBez;

private:
    const TKind kind_;
    TZNTextEdit *fld_WebWKIdNr, *fld_WebWKNzDatum, *fld_WebWKNullzeit, *fld_WebWKTyp,
        *fld_WebWKClub;
    TZNTextEdit* fld_WebWKLocation = nullptr;
};
