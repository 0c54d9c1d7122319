#include "services/olevents/olEventsXMLEventlist.h"

#include "base/Abort.h"

TXMLImportolEvEvents::TChildReader TXMLImportolEvEvents::BeginListOrAbort(const TTag& root) {
    if (!root.Is("EventList")) Abort();
    XMLDocType = "EventList";
    return &TXMLImportolEvEvents::ReadListChild;
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::ReadListChild(const TTag& tag) {
    if (!tag.Is("Event")) return {};
    event_ = {};
    const auto write = [this] {
        const auto& [idNr, club, bez, datum, zeit, typ] = event_;
        WriteFields({idNr, club, bez, datum, zeit, typ, ""});
    };
    return TElement{.Children = &TXMLImportolEvEvents::ReadEventChild, .End = write};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::ReadEventChild(const TTag& tag) {
    if (tag.Is("Id")) return TextInto(event_.IdNr);
    if (tag.Is("Name")) return TextInto(event_.Bez);
    if (tag.Is("Form")) return TextInto(event_.Typ);
    if (tag.Is("StartTime")) return TElement{&TXMLImportolEvEvents::ReadStartTimeChild};
    if (tag.Is("Organiser")) return TElement{&TXMLImportolEvEvents::ReadOrganiserChild};
    return {};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::ReadStartTimeChild(const TTag& tag) {
    if (tag.Is("Date")) return TextInto(event_.NzDatum);
    if (tag.Is("Time")) return TextInto(event_.NullZeit);
    return {};
}

TXMLImportolEvEvents::TChild TXMLImportolEvEvents::ReadOrganiserChild(const TTag& tag) {
    if (tag.Is("Name")) return TextInto(event_.Club);
    return {};
}
