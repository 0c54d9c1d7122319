/*
 * Converts a signed time shift between the hours and minutes of the settings and two controls, a
 * sign and an unsigned time. AddTo() must run first, because the other methods use the controls
 * that it creates. Fehler() only reports, so the caller has to ask it before SaveToAppCfg().
 */
#include "services/eventor/TimeShiftEdit.h"

#include "framework/config/QVAppCfg.h"

namespace {

// In the order of the items of fld_TimeShiftVorz, because the values serve as its indexes.
enum { Plus, Minus };
constexpr int MostShift = 12 * Zeit::Stunde;
constexpr int SignWidth = 50, TimeWidth = 60;

} // namespace

// Zero hours can't carry a sign, so a minus on either number counts for both: 0 and -30 give
// -1800.
int TimeShiftSeconds(int hours, int minutes) {
    const int seconds = 3600 * std::abs(hours) + 60 * std::abs(minutes);
    return hours < 0 || minutes < 0 ? -seconds : seconds;
}

void TTimeShiftEdit::AddTo(TControlPlace row) {
    row.Items->addWidget(new TZNLabel("Eventor Zeitdifferenz korrigieren"));
    fld_TimeShiftVorz = AddCombobox(row, "fld_TimeShiftVorz", {"+", "-"});
    fld_TimeShiftVorz->SetDesignWidth(SignWidth);
    fld_TimeShift = AddControl<TZNWKZeitEdit>(row, "fld_TimeShift");
    fld_TimeShift->SetWKZeitFormat(SSMM);
    fld_TimeShift->setFixedWidth(TimeWidth);
    row.Items->addWidget(new TZNLabel("[SS:MM]"));
}

void TTimeShiftEdit::Show(int hours, int minutes) {
    const int seconds = TimeShiftSeconds(hours, minutes);
    fld_TimeShiftVorz->setCurrentIndex(seconds < 0 ? Minus : Plus);
    fld_TimeShift->SetWert(std::abs(seconds) * Zeit::Sekunde);
}

QString TTimeShiftEdit::Fehler() const {
    if (fld_TimeShift->IsNull()) return "Eingabe fehlt";
    return fld_TimeShift->Wert() > MostShift ? "Maximale Zeitdifferenz: 12:00 Std." : "";
}

void TTimeShiftEdit::SaveToAppCfg(int& hours, int& minutes) const {
    const int shift = (fld_TimeShiftVorz->currentIndex() == Minus ? -1 : 1) * fld_TimeShift->Wert();
    // Division rounds towards zero, so both numbers get the sign: a shift of -1:30 is stored as -1
    // and -30.
    hours = shift / Zeit::Stunde;
    minutes = shift % Zeit::Stunde / Zeit::Minute;
    AppCfg().WriteAppCfgEventor();
}
