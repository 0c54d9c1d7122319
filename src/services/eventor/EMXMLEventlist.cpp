/*
 * Turns an event list into records with fixed field positions. The reader methods descend from
 * EventList to Event and its children, collecting texts in event_, and the end of an Event element
 * writes them out. Fields therefore may come in any order within the event.
 */
#include "services/eventor/EMXMLEventlist.h"

#include "base/Abort.h"
#include "services/link/LinkField.h"

TXMLImportEventorEvents::TChildReader TXMLImportEventorEvents::BeginListOrAbort(const TTag& root) {
    if (!root.Is("EventList")) Abort();
    XMLDocType = "EventList";
    return &TXMLImportEventorEvents::ReadListChild;
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::ReadListChild(const TTag& tag) {
    if (!tag.Is("Event")) return {};
    // Clears the previous event, so that an element missing here does not keep its old text and
    // the race ids do not pile up.
    event_ = {};
    event_.WKTyp = tag["eventForm"];
    return TElement{.Children = &TXMLImportEventorEvents::ReadEventChild,
                    .End = [this] { WriteRecord(); }};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::ReadEventChild(const TTag& tag) {
    if (tag.Is("EventId")) return TextInto(event_.IdNr);
    if (tag.Is("Name")) return TextInto(event_.Bez);
    if (tag.Is("StartDate")) return TElement{&TXMLImportEventorEvents::ReadStartDateChild};
    if (tag.Is("EventRace")) return TElement{&TXMLImportEventorEvents::ReadEventRaceChild};
    return {};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::ReadStartDateChild(const TTag& tag) {
    if (tag.Is("Date")) return TextInto(event_.NzDatum);
    if (tag.Is("Clock")) return TextInto(event_.NullZeit);
    return {};
}

TXMLImportEventorEvents::TChild TXMLImportEventorEvents::ReadEventRaceChild(const TTag& tag) {
    if (!tag.Is("EventRaceId")) return {};
    return TElement{.Content = [this](const QString& id) { event_.RaceIdNr += id; }};
}

void TXMLImportEventorEvents::WriteRecord() {
    // Pads or cuts the ids to a fixed number, so later fields keep their place. With two races,
    // fields 6 and 7 hold ids and 8 to 11 are empty.
    event_.RaceIdNr.resize(NoRaceIds.size());
    QStringList fields{event_.IdNr, event_.Bez, event_.NzDatum, event_.NullZeit, event_.WKTyp};
    WriteFields(fields << event_.RaceIdNr << "");
}
