#include "entries/import/classes/KatErneuerung.h"

#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

static const QStringList Columns{SpKat::LNr, SpKat::PNr, SpKat::CodeNr, SpKat::Show, SpKat::Text};

void TKatErneuerung::Delete() {
    const QVariant katNr = katDB_.FieldByName(Kat::KatNr).Value();
    std::vector<QVariantList>& funkposten =
        funkposten_[katDB_.FieldByName(Kat::KatKurz).AsString().toCaseFolded()];
    spKatDB_.SetRange({katNr}, {katNr});
    for (spKatDB_.First(); !spKatDB_.Eof(); spKatDB_.Next()) {
        QVariantList values;
        for (const QString& column : Columns) values += spKatDB_.FieldByName(column).Value();
        funkposten.push_back(values);
    }
    spKatDB_.CancelRange();
    DeleteKategorie(katDB_);
    spKatDB_.Refresh();
}

void TKatErneuerung::BringBack() {
    for (katDB_.First(); !katDB_.Eof(); katDB_.Next()) {
        const auto found =
            funkposten_.find(katDB_.FieldByName(Kat::KatKurz).AsString().toCaseFolded());
        if (found == funkposten_.end()) continue;
        for (const QVariantList& values : found->second) {
            spKatDB_.Append();
            InitSpKatRec(spKatDB_);
            spKatDB_.FieldByName(SpKat::KatNr).SetValue(katDB_.FieldByName(Kat::KatNr).Value());
            for (int i = 0; i < Columns.size(); ++i) {
                spKatDB_.FieldByName(Columns[i]).SetValue(values[i]);
            }
            PostNumbered(spKatDB_);
        }
        funkposten_.erase(found);
    }
}
