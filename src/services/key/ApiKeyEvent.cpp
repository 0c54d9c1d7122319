/*
 * Shows an event in a group of read-only fields, whose captions and optional location come from a
 * TKind. The constructor builds the fields, and ShowApiKeyEvent() fills them; it can be called
 * again whenever another event is to be shown.
 */
#include "services/key/ApiKeyEvent.h"

static constexpr QColor StagingColor(255, 192, 203);

void TApiKeyEvent::SetNullZeit(QTime start) {
    // The integer division drops fractions: 10:00:00.900 counts as 36000 seconds.
    NullZeit = start.msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
}

TApiKeyEventGroup::TApiKeyEventGroup(const TKind& kind, bool isStaging)
    : TEventGroup(QString("Wettkampf ") + kind.Service), kind_(kind) {
    fld_WebWKIdNr = AddReadOnlyField("fld_WebWKIdNr", "Wettkampf-Id", IdWidth);
    fld_WebWKBez = AddReadOnlyField("fld_WebWKBez", "Bezeichnung");
    fld_WebWKNzDatum = AddReadOnlyField("fld_WebWKNzDatum", "Datum", DateWidth);
    fld_WebWKNullzeit = AddReadOnlyField("fld_WebWKNullzeit", "Nullzeit", TimeWidth);
    BeginRow();
    fld_WebWKTyp = AddReadOnlyField("fld_WebWKTyp", "Wettkampf-Typ", IdWidth);
    fld_WebWKClub = AddReadOnlyField("fld_WebWKClub", kind.OrganiserCaption);
    if (kind.HasLocation) {
        // As wide as the date and the time above it with the gap between them: 90 + 80 + 6 = 176.
        fld_WebWKLocation = AddReadOnlyField("fld_WebWKLocation", "event_Location",
                                             DateWidth + TimeWidth + Row->spacing());
    }
    if (!isStaging) return;
    TZNTextEdit* const staging = AddReadOnlyField("fld_IsolEvStaging", "Server", DateWidth);
    staging->setText("STAGING!!");
    staging->SetReadOnlyColor(StagingColor, 255);
}

void TApiKeyEventGroup::ShowApiKeyEvent(const TApiKeyEvent& event) {
    // An id of 0 or less gives NoIdText here and the notice of ShowEventName() in the next field,
    // whatever event.Bez contains.
    fld_WebWKIdNr->setText(event.IdNr > 0 ? QString::number(event.IdNr) : kind_.NoIdText);
    ShowEventName(fld_WebWKBez, event.IdNr > 0, event.Bez, kind_.Service);
    fld_WebWKNzDatum->setText(EventDateText(event.NzDatum));
    fld_WebWKNullzeit->setText(EventTimeText(event.NullZeit));
    fld_WebWKTyp->setText(event.Typ);
    fld_WebWKClub->setText(event.Organiser);
    // Stays null for a kind without a location.
    if (fld_WebWKLocation) fld_WebWKLocation->setText(event.Location);
}
