#include "services/oris/OrisGroup.h"

#include "framework/formats/ReportValues.h"

static constexpr int SportWidth = 80;

TOrisGroup::TOrisGroup() : TEventGroup("Wettkampf ORIS") {
    fld_OrisIdNr = AddReadOnlyField("fld_OrisIdNr", "Wettkampf-Id", IdWidth);
    fld_OrisWKBez = AddReadOnlyField("fld_OrisWKBez", "Bezeichnung");
    fld_OrisNzDatum = AddReadOnlyField("fld_OrisNzDatum", "Datum", DateWidth);
    fld_OrisWKTyp = AddReadOnlyField("fld_OrisWKTyp", "ol_Discipline", TextWidth);
    fld_OrisSportId = AddReadOnlyField("fld_OrisSportId", "ol_Sport", SportWidth);
}

void TOrisGroup::ShowOrisWK(const TOrisEvent& event) {
    fld_OrisIdNr->setText(IntFeldToRptStr(event.OrisIdNr));
    ShowEventName(fld_OrisWKBez, event.OrisIdNr > 0, event.OrisWKBez, "ORIS");
    fld_OrisNzDatum->setText(EventDateText(event.OrisNzDatum));
    fld_OrisWKTyp->setText(event.OrisWKTyp);
    fld_OrisSportId->setText(event.OrisSportId);
}
