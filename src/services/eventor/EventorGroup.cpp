/*
 * Builds the read-only fields of the box and fills them from a TEventorEvent. AddEvent creates the
 * event's fields and AddServerFields those of the server; if both are wanted, AddEvent goes first,
 * since AddServerFields adapts its layout to it.
 */
#include "services/eventor/EventorGroup.h"

#include "framework/controls/look/ZNImageContainer.h"
#include "framework/formats/ReportValues.h"

static constexpr QColor TestColor(255, 0, 0), RealColor(0, 128, 0);

void TEventorGroup::AddEvent(bool withTyp) {
    fld_EvIdNr = AddReadOnlyField("fld_EvIdNr", "Wettkampf-Id", IdWidth);
    fld_EvWKBez = AddReadOnlyField("fld_EvWKBez", "Bezeichnung");
    if (withTyp) {
        BeginRow();
        // Without the type this pointer stays null, which ShowEventorWK checks before it fills the
        // field.
        fld_EvWKTyp = AddReadOnlyField("fld_EvWKTyp", "Typ");
    }
    fld_EvNzDatum = AddReadOnlyField("fld_EvNzDatum", "Datum", DateWidth);
    fld_EvNullzeit = AddReadOnlyField("fld_EvNullzeit", "Nullzeit", TimeWidth);
}

void TEventorGroup::AddServerFields(TEventorInstall install, bool isTest) {
    TZNTextEdit* const edit = AddReadOnlyField("fld_EvInstallId", "Eventor-Installation", 130);
    edit->setText(EventorInstallNames[install]);
    edit->LeftButton()->IsImageButton = true;
    // The installation is the index of its image, so the image list must keep the order of
    // TEventorInstall.
    edit->LeftButton()->SetImage(&ImageModul().imlEventor, install);

    auto* const server = Named("lbl_Server", new TZNLabel(isTest ? "TestEventor" : "Eventor"));
    QPalette colors;
    colors.setColor(QPalette::WindowText, isTest ? TestColor : RealColor);
    server->setPalette(colors);
    // Gives the label the height of the edit field, so that the two line up at the bottom of the
    // row.
    server->setFixedHeight(edit->sizeHint().height());
    Row->addWidget(server, 0, Qt::AlignBottom);
    // With no event fields, the stretch takes up the spare width and keeps the server fields to
    // the left.
    if (!fld_EvIdNr) Row->addStretch();
}

void TEventorGroup::ShowEventorWK(const TEventorEvent& event) {
    fld_EvIdNr->setText(IntFeldToRptStr(event.EvIdNr));
    ShowEventName(fld_EvWKBez, event.EvIdNr > 0, event.EvWKBez, "Eventor");
    if (fld_EvWKTyp) fld_EvWKTyp->setText(event.EvWKTyp);
    fld_EvNzDatum->setText(EventDateText(event.EvNzDatum));
    fld_EvNullzeit->setText(EventTimeText(event.EvNullZeit));
}
