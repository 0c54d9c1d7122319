#include "data/competition/ExtraFelder.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

static constexpr struct {
    TFeld Feld; // its caption is the key of the name that the user gave it
    QString TExtraFelder::*Text;
} Felder[] = {
    {Feld::Text1, &TExtraFelder::Text1}, {Feld::Text2, &TExtraFelder::Text2},
    {Feld::Text3, &TExtraFelder::Text3}, {Feld::Num1, &TExtraFelder::NUm1},
    {Feld::Num2, &TExtraFelder::Num2},   {Feld::Num3, &TExtraFelder::Num3},
};

void FillExtraFelder(TExtraFelder& felder, TDataSet& table) {
    const auto value = [&](const char* field) { return table.FieldByName(field).Value(); };
    felder.NUm1 = IntFeldToRptStrNull(value(Teiln::Num1));
    felder.Num2 = IntFeldToRptStrNull(value(Teiln::Num2));
    felder.Num3 = IntFeldToRptStrNull(value(Teiln::Num3));
    felder.Text1 = value(Teiln::Text1).toString();
    felder.Text2 = value(Teiln::Text2).toString();
    felder.Text3 = value(Teiln::Text3).toString();
}

void DefineExtraLabelFields(ILabelFieldDefs& labelLayout) {
    for (const auto& feld : Felder) labelLayout.InsertFeldDef(MLText(feld.Feld.Caption), feld.Feld);
}

void WriteExtraLabelFields(ILabelFields& label, const TExtraFelder& felder) {
    for (const auto& feld : Felder) label.WriteFeld(felder.*feld.Text, feld.Feld);
}
