#include "services/oris/OMXMLEventlist.h"

#include "base/Abort.h"

bool TXMLImportOrisEvents::IsEventList() const {
    return DocStatus == "OK" && DocFormat == "xml" && XMLDocType == "getEventList";
}

TXMLImportOrisEvents::TChildReader TXMLImportOrisEvents::BeginListOrAbort(const TTag& root) {
    if (!root.Is("ORIS")) Abort();
    DocFormat = DocStatus = {};
    return &TXMLImportOrisEvents::ReadReplyChild;
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::ReadReplyChild(const TTag& tag) {
    if (tag.Is("Method")) return TextInto(XMLDocType);
    if (tag.Is("Format")) return TextInto(DocFormat);
    if (tag.Is("Status")) return TextInto(DocStatus);
    if (!tag.Is("Data")) return {};
    if (!IsEventList()) Abort();
    return TElement{&TXMLImportOrisEvents::ReadDataChild};
}

// The element of an event is named after its id: "Event_1234".
TXMLImportOrisEvents::TChild TXMLImportOrisEvents::ReadDataChild(const TTag& tag) {
    if (!IsTagPrefix(tag.Name, "Event")) return {};
    event_ = {};
    return TElement{.Children = &TXMLImportOrisEvents::ReadEventChild,
                    .End = [this] { WriteRecord(); }};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::ReadEventChild(const TTag& tag) {
    if (tag.Is("Id")) return TextInto(event_.IdNr);
    if (tag.Is("Name")) return TextInto(event_.Bez);
    if (tag.Is("Date")) return TextInto(event_.NzDatum);
    if (tag.Is("Sport")) return TElement{&TXMLImportOrisEvents::ReadSportChild};
    if (tag.Is("Discipline")) return TElement{&TXMLImportOrisEvents::ReadDisciplineChild};
    return {};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::ReadSportChild(const TTag& tag) {
    if (tag.Is("NameCZ")) return TextInto(event_.SportId);
    if (tag.Is("Id")) return TextInto(event_.SportIdNr);
    return {};
}

TXMLImportOrisEvents::TChild TXMLImportOrisEvents::ReadDisciplineChild(const TTag& tag) {
    if (tag.Is("NameCZ")) return TextInto(event_.WKTyp);
    return {};
}

void TXMLImportOrisEvents::WriteRecord() {
    const TEvent& e = event_;
    WriteFields({e.IdNr, e.Bez, e.NzDatum, {}, e.WKTyp, e.SportId, e.SportIdNr, {}});
}
