#include "framework/tabledb/DBFieldTexts.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "platform/system/System.h"

void SetIntFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text) {
    table.FieldByName(fieldName).SetValue(text.isEmpty() ? QVariant()
                                                         : QVariant(StrToIntVal(text, true)));
}

void SetZeitFeldFromStr(TDataSet& table, const QString& fieldName, const QString& text,
                        const TWKZeit& format) {
    TWKZeit zeit = format;
    zeit.Wert = Zeit::Keine; // the result if the text can't be read
    zeit.StrToZeit(text);
    table.FieldByName(fieldName).SetValue(zeit.Wert);
}

void SetCurrencyFieldFromText(TDataSet& table, const QString& fieldName, const QString& text,
                              bool zero) {
    const QString separator = GetUserLocale().DecimalSeparator;
    QString amount = DequoteStr(text, '"');
    const qsizetype other = amount.indexOf(separator == "." ? ',' : '.');
    if (other >= 0) amount.replace(other, 1, separator);

    const std::optional<double> value = ParseLocaleNumber(amount);
    QVariant stored;
    if (value) {
        stored = *value;
    } else if (zero) {
        stored = 0.0;
    }
    table.FieldByName(fieldName).SetValue(stored);
}
