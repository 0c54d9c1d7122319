#include "courses/import/Varianten.h"

#include "data/rules/BahnPosten.h"
#include "data/rules/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "imports/ImportLine.h"

QList<TVariante>& TVarianten::Of(int bahnNr) {
    if (known_.contains(bahnNr)) return known_[bahnNr];
    QList<TVariante> varianten;
    FilterBahnTeile(bahnTeilDB_, bahnNr);
    for (bahnTeilDB_.First(); !bahnTeilDB_.Eof(); bahnTeilDB_.Next()) {
        varianten.append(TVariante{bahnTeilDB_.FieldByName(BahnTeil::TbNr).AsInteger(),
                                   bahnTeilDB_.FieldByName(BahnTeil::ImportVar).AsString(),
                                   ReadQVBahnPostenFromDB(bahnTeilDB_)});
    }
    bahnTeilDB_.SetFiltered(false);
    return known_[bahnNr] = varianten;
}

QList<int> TVarianten::Named(int bahnNr, const QString& name) {
    const QString stored = AsStored(name);
    QList<int> numbers;
    for (const TVariante& variante : Of(bahnNr)) {
        if (variante.ImportVar.compare(stored, Qt::CaseInsensitive) == 0) numbers += variante.TbNr;
    }
    return numbers;
}

// Of a long name the end: "Variante 10" and "Variante 11" begin alike.
QString TVarianten::AsStored(const QString& name) const {
    const TField& field = bahnTeilDB_.FieldByName(BahnTeil::ImportVar);
    const int size = field.Def().Size;
    return ::AsStored(field, name.size() > size ? u'\u2026' + name.right(size - 1) : name);
}
