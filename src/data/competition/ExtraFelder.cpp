/*
 * Carries six free fields from a table record to a label. The values travel as an array in the
 * order of TeamExtraFields, become texts in TExtraFelder, and reach the label through the table
 * Felder, which pairs each label field with its text.
 */
#include "data/competition/ExtraFelder.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

const std::array<const char*, 6> TeamExtraFields{Teiln::Num1,  Teiln::Num2,  Teiln::Num3,
                                                 Teiln::Text1, Teiln::Text2, Teiln::Text3};

static constexpr struct {
    TFeld Feld; // MLText(Caption) is the name that the user has given to the field
    QString TExtraFelder::*Text;
} Felder[] = {
    {Feld::Text1, &TExtraFelder::Text1}, {Feld::Text2, &TExtraFelder::Text2},
    {Feld::Text3, &TExtraFelder::Text3}, {Feld::Num1, &TExtraFelder::NUm1},
    {Feld::Num2, &TExtraFelder::Num2},   {Feld::Num3, &TExtraFelder::Num3},
};

TExtraFelder ExtraFelderOf(const TExtraValues& values) {
    // Unpacks by position, so these names must keep the order of TeamExtraFields, and the results
    // that of TExtraFelder. A swap would still compile, but put a value in the wrong field.
    const auto& [num1, num2, num3, text1, text2, text3] = values;
    return {IntFeldToRptStrNull(num1), IntFeldToRptStrNull(num2), IntFeldToRptStrNull(num3),
            text1.toString(),          text2.toString(),          text3.toString()};
}

void ReadExtraFelderOfRecord(TExtraFelder& felder, TDataSet& table) {
    TExtraValues values;
    std::ranges::transform(TeamExtraFields, values.begin(),
                           [&](const char* field) { return table.FieldByName(field).Value(); });
    felder = ExtraFelderOf(values);
}

void DefineExtraLabelFields(ILabelFieldDefs& labelLayout) {
    for (const auto& feld : Felder) labelLayout.InsertFeldDef(MLText(feld.Feld.Caption), feld.Feld);
}

void WriteExtraLabelFields(ILabelFields& label, const TExtraFelder& felder) {
    for (const auto& feld : Felder) label.WriteFeld(felder.*feld.Text, feld.Feld);
}
