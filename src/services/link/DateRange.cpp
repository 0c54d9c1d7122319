/*
 * Keeps a period of days, stores it in a settings file and lets the user edit it. An invalid QDate
 * stands for an open end everywhere: the file holds 0 for it, and RangeText() writes "Alle".
 * TDateRangeEdits needs AddTo() before its other methods, because that creates the controls.
 */
#include "services/link/DateRange.h"

#include "framework/basics/ZNML.h"
#include "platform/files/IniFile.h"

namespace {

constexpr int EditWidth = 110;
// Pairs each key with its member, so that Read() and Write() can't disagree.
constexpr std::pair<const char*, QDate TDateRange::*> Keys[]{{"FromDate", &TDateRange::From},
                                                             {"ToDate", &TDateRange::To}};
const QDate DayZero(1899, 12, 30); // files store the days since then; 0: no date

} // namespace

TDateRange TDateRange::ThisYear() {
    const int year = QDate::currentDate().year();
    return {QDate(year, 1, 1), QDate(year, 12, 31)};
}

bool TDateRange::MayContain(QDate day) const {
    // Each limit counts only if it is valid: from 1 March without an end, 5 April passes and 28
    // February doesn't.
    return !day.isValid() || ((!From.isValid() || From <= day) && (!To.isValid() || day <= To));
}

void TDateRange::Read(const IniFile& ini, const QString& section) {
    for (const auto& [key, date] : Keys) {
        // A missing key differs from a stored 0: the first keeps the caller's default, the second
        // removes the limit.
        if (!ini.ValueExists(section, key)) continue;
        const int days = ini.ReadInteger(section, key, 0);
        // For example, 45352 is 1 March 2024.
        this->*date = days > 0 ? DayZero.addDays(days) : QDate();
    }
}

void TDateRange::Write(IniFile& ini, const QString& section) const {
    for (const auto& [key, date] : Keys) {
        // daysTo() returns 0 for an invalid date, which Read() turns back into an invalid one.
        ini.WriteInteger(section, key, static_cast<int>(DayZero.daysTo(this->*date)));
    }
}

void TDateRangeEdits::AddTo(TControlPlace row, const QString& fromCaption,
                            const QString& toCaption) {
    lbl_AnfDatum = AddControl<TZNLabel>(row, "lbl_AnfDatum");
    fld_AnfDatum = AddControl<TZNDateEdit>(row, "fld_AnfDatum");
    lbl_EndeDatum = AddControl<TZNLabel>(row, "lbl_EndeDatum");
    fld_EndeDatum = AddControl<TZNDateEdit>(row, "fld_EndeDatum");
    lbl_AnfDatum->setText(fromCaption);
    lbl_EndeDatum->setText(toCaption);
    for (TZNDateEdit* edit : {fld_AnfDatum, fld_EndeDatum}) edit->setFixedWidth(EditWidth);
}

void TDateRangeEdits::Show(const TDateRange& range) {
    fld_AnfDatum->SetDate(range.From);
    fld_EndeDatum->SetDate(range.To);
}

QString TDateRangeEdits::RangeText() const {
    const auto bound = [](const TZNLabel* label, const TZNDateEdit* edit) {
        return label->text() + ' ' + (edit->IsValid() ? edit->text() : MLText("Alle"));
    };
    return bound(lbl_AnfDatum, fld_AnfDatum) + ' ' + bound(lbl_EndeDatum, fld_EndeDatum);
}
