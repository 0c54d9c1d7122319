#include "services/olevents/olEventsXMLEventlist.h"

#include "base/Abort.h"

TXMLImportolEvEvents::TChildren TXMLImportolEvEvents::BeginList(const TTag& root) {
    if (!root.Is("EventList")) Abort();
    XMLDocType = "EventList";
    return &TXMLImportolEvEvents::InList;
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::InList(const TTag& tag) {
    if (!tag.Is("Event")) return {};
    event_ = {};
    const auto write = [this] {
        const auto& [idNr, club, bez, datum, zeit, typ] = event_;
        WriteFields({idNr, club, bez, datum, zeit, typ, ""});
    };
    return TElement{.Children = &TXMLImportolEvEvents::InEvent, .End = write};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::InEvent(const TTag& tag) {
    if (tag.Is("Id")) return Into(event_.IdNr);
    if (tag.Is("Name")) return Into(event_.Bez);
    if (tag.Is("Form")) return Into(event_.Typ);
    if (tag.Is("StartTime")) return TElement{&TXMLImportolEvEvents::InStartTime};
    if (tag.Is("Organiser")) return TElement{&TXMLImportolEvEvents::InOrganiser};
    return {};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::InStartTime(const TTag& tag) {
    if (tag.Is("Date")) return Into(event_.NzDatum);
    if (tag.Is("Time")) return Into(event_.NullZeit);
    return {};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::InOrganiser(const TTag& tag) {
    if (tag.Is("Name")) return Into(event_.Club);
    return {};
}
