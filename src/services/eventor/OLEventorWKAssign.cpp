/*
 * Fills the grid with Eventor's events and works out each start from Eventor's date and time plus
 * a shift that the user can edit. InitWKListe() adds, for each imported line, one entry to
 * events_, one to OrgDatumNz and one grid line, so the same index serves all three.
 * UpdateNullzeiten() calculates from OrgDatumNz, which stays unshifted, and writes the result to
 * events_ and the grid. The shift itself travels through AppCfg(): StoreTimeShift() puts it there
 * and UpdateNullzeiten() reads it from there.
 */
#include "services/eventor/OLEventorWKAssign.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/XMLAllg.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "services/eventor/EMXMLEventlist.h"
#include "services/link/EventGroup.h"

namespace {

constexpr char WKNzDatum[] = "WKNzDatum", WKNullzeit[] = "WKNullzeit";

// If MLText() returns the key itself, there is no text for this form, so Eventor's own word
// appears instead.
QString EventTypText(const QString& eventForm) {
    if (eventForm.isEmpty()) return MLText("Undefined");
    const QString key = "dazeType_" + eventForm;
    const QString text = MLText(key);
    return text == key ? eventForm : text;
}

} // namespace

TOLEventorWKAssignForm::TOLEventorWKAssignForm(QWidget* owner)
    : TAssignForm(owner, "OLEventorWKAssignForm",
                  "Waehlen Sie den richtigen Wettkampf aus Eventor!", EventorCfgHelp,
                  {{"IdNr", "Nr", 60, cvShown, ftInteger},
                   {"WKBez", "Bezeichnung", 290, cvShown, ftString},
                   {WKNzDatum, "Datum", 85, cvShown, ftDate},
                   {WKNullzeit, "Nullzeit", 70, cvShown, ftString},
                   {"EvWKTyp", "Typ", 150, cvShown, ftString}}) {
    tvListe->NoDataText = "Kein Wettkampf gefunden";
    StartsAtLastRow = true;
    QHBoxLayout* const row = AddSpacedRow(Items);
    shift_.AddTo(row);
    AddPushButton(row, "btn_SetTimeShift", "Aktualisieren", "Die Nullzeiten neu berechnen", [this] {
        // The order matters, because UpdateNullzeiten() reads the shift from AppCfg() and not from
        // the edits.
        StoreTimeShift();
        UpdateNullzeiten();
    });
    row->addStretch();
}

void TOLEventorWKAssignForm::InitData() {
    TAssignForm::InitData();
    shift_.Show(AppCfg().TimeShiftIso8601HourNZ, AppCfg().TimeShiftIso8601MinNZ);
}

void TOLEventorWKAssignForm::InitWKListe(const std::vector<TImportLine>& lines) {
    const TGridUpdate update(*tvListe);
    for (const TImportLine& line : lines) {
        TEventorEvent& event = events_.emplace_back();
        event.EvIdNr = line.Int(EvEventFeld::IdNr);
        event.EvWKBez = line.Text(EvEventFeld::Bez);
        event.EvWKTyp = EventTypText(line.Text(EvEventFeld::Typ));
        // The race ids must lie in consecutive fields from RaceIdNr on, as many as EvRaceIdNr has
        // elements.
        for (int i = 0; i < std::ssize(event.EvRaceIdNr); ++i) {
            event.EvRaceIdNr[i] = line.Int(EvEventFeld::RaceIdNr + i);
        }
        // Uses UTC, so that the change to summer time can't shift the start. If the event has no
        // time, uses midnight.
        OrgDatumNz.emplace_back(XMLStrToDate(line.Text(EvEventFeld::Datum)),
                                XMLStrToTime(line.Text(EvEventFeld::Zeit)), Qt::UTC);
        // The two empty cells are the date and the zero time. UpdateNullzeiten() fills them once
        // all lines exist.
        AddLine({IntToVar(event.EvIdNr), event.EvWKBez, {}, {}, event.EvWKTyp});
    }
    UpdateNullzeiten();
}

void TOLEventorWKAssignForm::StoreTimeShift() {
    ResetFehler();
    CheckControls();
    if (const QString fehler = shift_.Fehler(); !fehler.isEmpty()) {
        SetFehler(shift_.fld_TimeShift, fehler);
    }
    // Stands before SaveToAppCfg(), which takes the edits as they are.
    CheckFehler();
    btn_OK->setFocus();
    shift_.SaveToAppCfg(AppCfg().TimeShiftIso8601HourNZ, AppCfg().TimeShiftIso8601MinNZ);
}

void TOLEventorWKAssignForm::UpdateNullzeiten() {
    const TGridUpdate update(*tvListe);
    const int shift =
        TimeShiftSeconds(AppCfg().TimeShiftIso8601HourNZ, AppCfg().TimeShiftIso8601MinNZ);
    for (int i = 0; i < std::ssize(events_); ++i) {
        // Without a date, both cells stay empty and the event keeps its default date and zero
        // time.
        if (!OrgDatumNz[i].isValid()) continue;
        // Starts from the original time, so that repeated updates don't add up. The day can change
        // too: a shift of -5400 seconds turns 01:00 on 2 May into 23:30 on 1 May.
        const QDateTime zero = OrgDatumNz[i].addSecs(shift);
        TEventorEvent& event = events_[i];
        event.EvNzDatum = zero.date();
        event.EvNullZeit = QTime(0, 0).secsTo(zero.time()) * Zeit::Sekunde;
        tvListe->SetValue(Line(i), tvListe->Column(WKNzDatum), event.EvNzDatum);
        tvListe->SetValue(Line(i), tvListe->Column(WKNullzeit), EventTimeText(event.EvNullZeit));
    }
}
