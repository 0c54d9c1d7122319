#include "data/competition/ExtraFelder.h"

#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

static constexpr struct {
    const char* Name; // of the table's field, and the key of its own name
    int LabelField;
    QString TExtraFelder::*Text;
} Felder[] = {
    {"Text1", 43, &TExtraFelder::Text1}, {"Text2", 44, &TExtraFelder::Text2},
    {"Text3", 45, &TExtraFelder::Text3}, {"Num1", 40, &TExtraFelder::NUm1},
    {"Num2", 41, &TExtraFelder::Num2},   {"Num3", 42, &TExtraFelder::Num3},
};

void FillExtraFelder(TExtraFelder& felder, TDataSet& table) {
    const auto value = [&](const char* field) { return table.FieldByName(field).Value(); };
    felder.NUm1 = IntFeldToRptStrNull(value("Num1"));
    felder.Num2 = IntFeldToRptStrNull(value("Num2"));
    felder.Num3 = IntFeldToRptStrNull(value("Num3"));
    felder.Text1 = value("Text1").toString();
    felder.Text2 = value("Text2").toString();
    felder.Text3 = value("Text3").toString();
}

void DefineExtraLabelFields(ILabelFieldDefs& labelLayout) {
    for (const auto& feld : Felder) labelLayout.InsertFeldDef(MLText(feld.Name), feld.LabelField);
}

void WriteExtraLabelFields(ILabelFields& label, const TExtraFelder& felder) {
    for (const auto& feld : Felder) label.WriteFeld(felder.*feld.Text, feld.LabelField);
}
