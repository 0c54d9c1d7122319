/*
 * Builds two groups of controls for a station dialog: one shows a station's settings, the other
 * compares its clock with that of the PC. The groups don't talk to the device; their Show methods
 * receive values that were already read and turn them into captions, check marks and a colour.
 * DeviceText and DeviceLines put their texts together from these captions, so they describe the
 * station of the last Show call.
 */
#include "finish/stations/StationPanels.h"

#include "chips/sportident/SITreiber.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

#include <QFormLayout>

namespace {

constexpr int FieldWidth = 140, Spacing = 6;
// Light green and light red, the background of the station's time after a comparison.
constexpr QColor RightColor(221, 255, 221), WrongColor(255, 221, 221);

QFormLayout* AddFormLayout(QBoxLayout* to) {
    auto* const rows = new QFormLayout;
    rows->setSpacing(Spacing);
    rows->setLabelAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    to->addLayout(rows);
    return rows;
}

TZNTextPanel* AddValueRow(QFormLayout* rows, const char* name, const QString& caption) {
    auto* const field = AddRow<TZNTextPanel>(rows, name, caption, FieldWidth);
    field->SetFill(Qt::white);
    return field;
}

// An invalid date gives an empty text, so the field stays blank.
QString DateText(const QDateTime& time) {
    return time.toString(GetUserLocale().ShortDateFormat);
}

// Uses the caption of the box as the label, so the text matches what the panel shows, for example
// "Autosend: Ja".
QString CaptionAndYesNo(const TZNCheckbox* box) {
    return box->text() + ": " + MLText(box->isChecked() ? "Ja" : "Nein");
}

} // namespace

// --- Settings ---

TStationGroup::TStationGroup() : TZNGroupbox("SI-Station") {
    SetUserCanFold(false);
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(3 * Spacing);
    Items->addLayout(columns);
    QFormLayout* const left = AddFormLayout(columns);
    fld_SerNr = AddValueRow(left, "fld_SerNr", "Ser.-Nr.");
    fld_ProdDatum = AddValueRow(left, "fld_ProdDatum", "Prod.-Datum");
    fld_Hardware = AddValueRow(left, "fld_Hardware", "Hardware");
    fld_Software = AddValueRow(left, "fld_Software", "Software");
    fld_Speicher = AddValueRow(left, "fld_Speicher", "Speicher");
    fld_Funktion = AddValueRow(left, "fld_Funktion", "Funktion");
    QFormLayout* const right = AddFormLayout(columns);
    fld_Mode = AddValueRow(right, "fld_Mode", "Modus");
    fld_CodeNr = AddValueRow(right, "fld_CodeNr", "Code-Nr.");
    fld_Betrieb = AddValueRow(right, "fld_Betrieb", "Betriebsart");

    // The boxes only display a state: they are read-only, and the keyboard focus skips them.
    const auto addFlag = [right](const char* name, const QString& caption) {
        auto* const box = Named(name, new TZNCheckbox);
        box->setText(caption);
        box->SetReadOnly(true);
        box->setFocusPolicy(Qt::NoFocus);
        right->addRow(box);
        return box;
    };
    fld_ExtProtocol = addFlag("fld_ExtProtocol", "Erweitertes Protokoll");
    fld_Autosend = addFlag("fld_Autosend", "Autosend");
    fld_ExtTimer = addFlag("fld_ExtTimer", "Externer Zeitgeber");
    fld_192 = addFlag("fld_192", "192 Stempel");
    fld_RTClock = addFlag("fld_RTClock", "Echtzeit-Uhr");
}

// Sets every field on each call, so nothing of the previous station remains. Two flags decide what
// can be shown: period.IsValid covers the mode, code number, operating mode, protocol and
// autosend, and CfgValid covers the memory size, timer and clock. The other fields are filled in
// any case.
void TStationGroup::Show(const TPostenDaten& station, char msMode) {
    const TPostenPeriod& period = station.wPeriod;
    // The argument is worked out even for an invalid period, and its text is then dropped in
    // favour of an empty one.
    const auto ifValid = [&](const QString& text) { return period.IsValid ? text : QString(); };
    fld_SerNr->SetCaption(QString::number(station.Boardnumber));
    fld_ProdDatum->SetCaption(DateText(station.ProdDate));
    fld_Hardware->SetCaption(TSITreiber::GetHWName(station));
    fld_Software->SetCaption(station.SoftVersion);
    // A BMS of 128 gives "128" and the translated unit. Without a valid configuration the field is
    // blank instead of showing a number that means nothing.
    fld_Speicher->SetCaption(
        station.CfgValid ? QString::number(station.BMS) + ' ' + MLText("SI_KB_Short") : QString());
    fld_Funktion->SetCaption(TSITreiber::GetHWFunction(msMode, station));
    fld_Mode->SetCaption(ifValid(GetSIStationModeName(period.ModeId)));
    fld_CodeNr->SetCaption(ifValid(QString::number(period.CodeNr)));
    fld_Betrieb->SetCaption(ifValid(GetSIModusText(period.SCTraining)));
    // An invalid period clears the box, so an empty box can mean either "off" or "not known".
    fld_ExtProtocol->setChecked(period.IsValid && period.CPCExtendedProtocol);
    fld_Autosend->setChecked(period.IsValid && period.CPCAutoSend);
    fld_ExtTimer->setChecked(station.CfgValid && station.ExtTimer);
    fld_192->setChecked(station.Is192ExtMode);
    fld_RTClock->setChecked(station.CfgValid && station.RTClock);
}

// For an invalid period the captions of mode and code number are empty, and the serial number is
// all that identifies the station.
QString TStationGroup::DeviceText() const {
    return MLText("SI-Station") + ' ' + fld_SerNr->Caption() + "  " + fld_Mode->Caption() + ' ' +
           fld_CodeNr->Caption();
}

// Follows the panel's captions and boxes, but leaves out the box for 192 punches.
QStringList TStationGroup::DeviceLines() const {
    return {MLText("SI-Station") + "  " + fld_SerNr->Caption(),
            fld_ProdDatum->Caption() + "  " + fld_Hardware->Caption() + "  " +
                fld_Software->Caption() + "  " + fld_Speicher->Caption(),
            fld_Funktion->Caption() + "   " + fld_Mode->Caption() + "   " + fld_CodeNr->Caption(),
            CaptionAndYesNo(fld_ExtProtocol),
            CaptionAndYesNo(fld_Autosend),
            CaptionAndYesNo(fld_ExtTimer),
            fld_Betrieb->Caption() + " - " + CaptionAndYesNo(fld_RTClock)};
}

// --- Clock ---

bool IsClockRight(const QDateTime& stationZeit, const QDateTime& pcZeit) {
    // Compares whole seconds since the epoch and ignores the milliseconds. 12:00:05,000 and
    // 12:00:05,900 count as equal, while 12:00:05,999 and 12:00:06,000 don't, although they are
    // just 1 ms apart. As both are points in time, different time zones don't matter.
    return stationZeit.toSecsSinceEpoch() == pcZeit.toSecsSinceEpoch();
}

TClockGroup::TClockGroup() : TZNGroupbox("Uhrzeit") {
    SetUserCanFold(false);
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(3 * Spacing);
    Items->addLayout(columns);
    QFormLayout* const rows = AddFormLayout(columns);
    // Gives spare width to the column of times rather than to the buttons. Index 0 must already
    // exist, so this comes after AddFormLayout has added that column.
    columns->setStretch(0, 1);
    fld_PCZeit = AddValueRow(rows, "fld_PCZeit", "Uhrzeit des PC");
    fld_StationZeit = AddValueRow(rows, "fld_StationZeit", "Uhrzeit in der SI-Station");
    auto* const buttons = new QVBoxLayout;
    buttons->setSpacing(Spacing);
    columns->addLayout(buttons);
    // Both buttons are created with an empty handler, so the group itself does nothing on a click.
    btn_CheckTime =
        AddPushButton(buttons, "btn_CheckTime", "Zeit pruefen", "Uhrzeit der Station pruefen", {});
    btn_SetTime =
        AddPushButton(buttons, "btn_SetTime", "Zeit stellen", "Uhrzeit der Station stellen", {});
}

void TClockGroup::Clear() {
    fld_PCZeit->SetCaption({});
    fld_StationZeit->SetCaption({});
    // The colour has to go with the text, or the result of the last comparison would remain behind
    // an empty field.
    fld_StationZeit->SetFill(Qt::white);
}

void TClockGroup::Show(const QDateTime& stationZeit, const QDateTime& pcZeit) {
    // The PC time is shown with milliseconds, as in "14:05:09,250", the station's time to the
    // second.
    fld_PCZeit->SetCaption(DateText(pcZeit) + pcZeit.toString("  HH:mm:ss,zzz"));
    fld_StationZeit->SetCaption(DateText(stationZeit) + stationZeit.toString("  HH:mm:ss"));
    // The colour follows IsClockRight, so a difference in the milliseconds shown for the PC
    // doesn't make the field red.
    fld_StationZeit->SetFill(IsClockRight(stationZeit, pcZeit) ? RightColor : WrongColor);
}
