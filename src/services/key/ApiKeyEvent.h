// The event of a service that needs no login: a token or key, which the organiser has copied from
// the service, finds it and allows the uploads.
#pragma once

#include "framework/basics/WKZeit.h"
#include "services/link/EventGroup.h"

struct TApiKeyEvent {
    static constexpr int KeyLength = 96, TextLength = 60;

    int IdNr = -1; // none unless it is above 0
    QString Bez, Typ, Organiser, Location;
    QDate NzDatum;
    int NullZeit = Zeit::Keine;

    void SetNullZeit(QTime start); // whole seconds; 0 for an invalid one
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
