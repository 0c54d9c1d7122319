#include "framework/work/EingabeCheck.h"

void IEingabeCheck::CheckEingabe(const TDataSet& table, const QString& fields) {
    for (const TField* field : table.FieldList(fields)) {
        if (field->AsString().isEmpty()) SetFehler(field->FieldName(), "Eingabe fehlt");
    }
}
