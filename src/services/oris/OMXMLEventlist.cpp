#include "services/oris/OMXMLEventlist.h"

#include "base/Abort.h"

bool TXMLImportOrisEvents::IsEventList() const {
    return DocStatus == "OK" && DocFormat == "xml" && XMLDocType == "getEventList";
}

TXMLImportOrisEvents::TChildren TXMLImportOrisEvents::BeginList(const TTag& root) {
    if (!root.Is("ORIS")) Abort();
    DocFormat = DocStatus = {};
    return &TXMLImportOrisEvents::InReply;
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::InReply(const TTag& tag) {
    if (tag.Is("Method")) return Into(XMLDocType);
    if (tag.Is("Format")) return Into(DocFormat);
    if (tag.Is("Status")) return Into(DocStatus);
    if (!tag.Is("Data")) return {};
    if (!IsEventList()) Abort();
    return TElement{&TXMLImportOrisEvents::InData};
}

// Each is named after its id: "Event_1234".
TXMLImportOrisEvents::TChild TXMLImportOrisEvents::InData(const TTag& tag) {
    if (!IsTagPrefix(tag.Name, "Event")) return {};
    event_ = {};
    return TElement{.Children = &TXMLImportOrisEvents::InEvent, .End = [this] { WriteRecord(); }};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::InEvent(const TTag& tag) {
    if (tag.Is("Id")) return Into(event_.IdNr);
    if (tag.Is("Name")) return Into(event_.Bez);
    if (tag.Is("Date")) return Into(event_.NzDatum);
    if (tag.Is("Sport")) return TElement{&TXMLImportOrisEvents::InSport};
    if (tag.Is("Discipline")) return TElement{&TXMLImportOrisEvents::InDiscipline};
    return {};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::InSport(const TTag& tag) {
    if (tag.Is("NameCZ")) return Into(event_.SportId);
    if (tag.Is("Id")) return Into(event_.SportIdNr);
    return {};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::InDiscipline(const TTag& tag) {
    if (tag.Is("NameCZ")) return Into(event_.WKTyp);
    return {};
}

void TXMLImportOrisEvents::WriteRecord() {
    const TEvent& e = event_;
    WriteFields({e.IdNr, e.Bez, e.NzDatum, {}, e.WKTyp, e.SportId, e.SportIdNr, {}});
}
