#include "services/key/ApiKeyEvent.h"

static constexpr QColor StagingColor(255, 192, 203);

void TApiKeyEvent::SetNullZeit(QTime start) {
    NullZeit = start.msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
}

TApiKeyEventGroup::TApiKeyEventGroup(const TKind& kind, bool isStaging)
    : TEventGroup(QString("Wettkampf ") + kind.Service), kind_(kind) {
    fld_WebWKIdNr = AddField("fld_WebWKIdNr", "Wettkampf-Id", IdWidth);
    fld_WebWKBez = AddField("fld_WebWKBez", "Bezeichnung");
    fld_WebWKNzDatum = AddField("fld_WebWKNzDatum", "Datum", DateWidth);
    fld_WebWKNullzeit = AddField("fld_WebWKNullzeit", "Nullzeit", TimeWidth);
    BeginRow();
    fld_WebWKTyp = AddField("fld_WebWKTyp", "Wettkampf-Typ", IdWidth);
    fld_WebWKClub = AddField("fld_WebWKClub", kind.OrganiserCaption);
    if (kind.HasLocation) {
        fld_WebWKLocation =
            AddField("fld_WebWKLocation", "event_Location", DateWidth + TimeWidth + Row->spacing());
    }
    if (!isStaging) return;
    TZNTextEdit* const staging = AddField("fld_IsolEvStaging", "Server", DateWidth);
    staging->setText("STAGING!!");
    staging->SetReadOnlyColor(StagingColor, 255);
}

void TApiKeyEventGroup::ShowApiKeyEvent(const TApiKeyEvent& event) {
    fld_WebWKIdNr->setText(event.IdNr > 0 ? QString::number(event.IdNr) : kind_.NoIdText);
    ShowEventName(fld_WebWKBez, event.IdNr > 0, event.Bez, kind_.Service);
    fld_WebWKNzDatum->setText(EventDateText(event.NzDatum));
    fld_WebWKNullzeit->setText(EventTimeText(event.NullZeit));
    fld_WebWKTyp->setText(event.Typ);
    fld_WebWKClub->setText(event.Organiser);
    if (fld_WebWKLocation) fld_WebWKLocation->setText(event.Location);
}
