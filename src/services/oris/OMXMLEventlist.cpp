#include "services/oris/OMXMLEventlist.h"

#include "base/Abort.h"

using TReader = TXMLImportOrisEvents;

bool TReader::IsEventList() const {
    return DocStatus == "OK" && DocFormat == "xml" && XMLDocType == "getEventList";
}

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("ORIS")) Abort();
    DocFormat = DocStatus = {};
    return &TReader::InReply;
}

TReader::TChild TReader::InReply(const TTag& tag) {
    if (tag.Is("Method")) return Into(XMLDocType);
    if (tag.Is("Format")) return Into(DocFormat);
    if (tag.Is("Status")) return Into(DocStatus);
    if (!tag.Is("Data")) return {};
    if (!IsEventList()) Abort();
    return TElement{&TReader::InData};
}

// Each is named after its id: "Event_1234".
TReader::TChild TReader::InData(const TTag& tag) {
    if (!IsTagPrefix(tag.Name, "Event")) return {};
    event_ = {};
    return TElement{.Children = &TReader::InEvent, .End = [this] { WriteRecord(); }};
}

TReader::TChild TReader::InEvent(const TTag& tag) {
    if (tag.Is("Id")) return Into(event_.IdNr);
    if (tag.Is("Name")) return Into(event_.Bez);
    if (tag.Is("Date")) return Into(event_.NzDatum);
    if (tag.Is("Sport")) return TElement{&TReader::InSport};
    if (tag.Is("Discipline")) return TElement{&TReader::InDiscipline};
    return {};
}

TReader::TChild TReader::InSport(const TTag& tag) {
    if (tag.Is("NameCZ")) return Into(event_.SportId);
    if (tag.Is("Id")) return Into(event_.SportIdNr);
    return {};
}

TReader::TChild TReader::InDiscipline(const TTag& tag) {
    if (tag.Is("NameCZ")) return Into(event_.WKTyp);
    return {};
}

void TReader::WriteRecord() {
    const TEvent& e = event_;
    WriteFields({e.IdNr, e.Bez, e.NzDatum, {}, e.WKTyp, e.SportId, e.SportIdNr, {}});
}
