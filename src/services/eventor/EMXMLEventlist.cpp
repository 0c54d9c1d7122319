#include "services/eventor/EMXMLEventlist.h"

#include "base/Abort.h"
#include "services/link/LinkField.h"

TXMLImportEventorEvents::TChildren TXMLImportEventorEvents::BeginList(const TTag& root) {
    if (!root.Is("EventList")) Abort();
    XMLDocType = "EventList";
    return &TXMLImportEventorEvents::InList;
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::InList(const TTag& tag) {
    if (!tag.Is("Event")) return {};
    event_ = {};
    event_.WKTyp = tag["eventForm"];
    return TElement{.Children = &TXMLImportEventorEvents::InEvent,
                    .End = [this] { WriteRecord(); }};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::InEvent(const TTag& tag) {
    if (tag.Is("EventId")) return Into(event_.IdNr);
    if (tag.Is("Name")) return Into(event_.Bez);
    if (tag.Is("StartDate")) return TElement{&TXMLImportEventorEvents::InStartDate};
    if (tag.Is("EventRace")) return TElement{&TXMLImportEventorEvents::InEventRace};
    return {};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::InStartDate(const TTag& tag) {
    if (tag.Is("Date")) return Into(event_.NzDatum);
    if (tag.Is("Clock")) return Into(event_.NullZeit);
    return {};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::InEventRace(const TTag& tag) {
    if (!tag.Is("EventRaceId")) return {};
    return TElement{.Content = [this](const QString& id) { event_.RaceIdNr += id; }};
}

void TXMLImportEventorEvents::WriteRecord() {
    event_.RaceIdNr.resize(NoRaceIds.size());
    QStringList fields{event_.IdNr, event_.Bez, event_.NzDatum, event_.NullZeit, event_.WKTyp};
    WriteFields(fields << event_.RaceIdNr << "");
}
