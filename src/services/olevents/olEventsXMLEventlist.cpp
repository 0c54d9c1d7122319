#include "services/olevents/olEventsXMLEventlist.h"

#include "base/Abort.h"

using TReader = TXMLImportolEvEvents;

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("EventList")) Abort();
    XMLDocType = "EventList";
    return &TReader::InList;
}

TReader::TChild TReader::InList(const TTag& tag) {
    if (!tag.Is("Event")) return {};
    event_ = {};
    const auto write = [this] {
        const auto& [idNr, club, bez, datum, zeit, typ] = event_;
        WriteFields({idNr, club, bez, datum, zeit, typ, ""});
    };
    return TElement{.Children = &TReader::InEvent, .End = write};
}

TReader::TChild TReader::InEvent(const TTag& tag) {
    if (tag.Is("Id")) return Into(event_.IdNr);
    if (tag.Is("Name")) return Into(event_.Bez);
    if (tag.Is("Form")) return Into(event_.Typ);
    if (tag.Is("StartTime")) return TElement{&TReader::InStartTime};
    if (tag.Is("Organiser")) return TElement{&TReader::InOrganiser};
    return {};
}

TReader::TChild TReader::InStartTime(const TTag& tag) {
    if (tag.Is("Date")) return Into(event_.NzDatum);
    if (tag.Is("Time")) return Into(event_.NullZeit);
    return {};
}

TReader::TChild TReader::InOrganiser(const TTag& tag) {
    if (tag.Is("Name")) return Into(event_.Club);
    return {};
}
