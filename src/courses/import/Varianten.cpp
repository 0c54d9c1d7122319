#include "courses/import/Varianten.h"

#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "imports/ImportLine.h"

#include <QRegularExpression>

#include <ranges>

namespace {

// Returns a checksum that tells shortened names apart. It has only letters, since digits could be
// read as part of a number.
QString NameChecksumSuffix(const QString& name) {
    constexpr int Letters = 3, Alphabet = 26;
    int rest = qChecksum(name.toUpper().toUtf8());
    QString text = "-";
    for (int i = 0; i < Letters; ++i, rest /= Alphabet) text += QChar('a' + rest % Alphabet);
    return text;
}

// Shortens a name to `size` characters. If it is only one too long, removing a space is enough:
// "Variante 10" becomes "Variante10". Otherwise cuts letters off the longest words and appends a
// checksum of the whole name: "Gabelung A lange Bahn" becomes "GaAlaB-vlk".
QString ShortenName(const QString& name, qsizetype size) {
    if (name.size() <= size) return name;
    if (name.size() == size + 1 && name.contains(' '))
        return QString(name).remove(name.indexOf(' '), 1);
    static const QRegularExpression ends(R"([^\pL\d]+|(?<=\d)(?=\pL)|(?<=\pL)(?=\d))");
    const QString kennung = NameChecksumSuffix(name);
    QStringList words = name.split(ends, Qt::SkipEmptyParts);
    while (words.join("").size() + kennung.size() > size) {
        std::ranges::max_element(words | std::views::reverse, {}, &QString::size)->chop(1);
    }
    return words.join("") + kennung;
}

// Returns how many controls both lists have in the same order, or 0 if this is less than half of
// the longer list.
int CountCommonPostenIfSimilar(const QList<int>& posten, const QList<int>& former) {
    std::vector<int> best(former.size() + 1);
    for (const int codeNr : posten) {
        for (int i = 0, diagonal = 0; i < former.size(); ++i) {
            const int matched = diagonal + (codeNr == former[i]);
            diagonal = best[i + 1];
            best[i + 1] = std::max({matched, best[i], best[i + 1]});
        }
    }
    return 2 * best.back() < std::max(posten.size(), former.size()) ? 0 : best.back();
}

} // namespace

bool EqualsIgnoreCase(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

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

QList<int> TVarianten::FindStoredTbNrs(int bahnNr, const QList<TVariante>& varianten) {
    enum { Corrected, Controls, Name, Both }; // from the weakest to the surest match
    std::multimap<std::tuple<int, int, bool>, std::pair<qsizetype, int>, std::greater<>> matches;
    // If the file and the stored course have only one variant each, it is the same one.
    const bool isOnlyOne = varianten.size() == 1 && Of(bahnNr).size() == 1;
    for (qsizetype i = 0; i < varianten.size(); ++i) {
        const auto& [unused, name, posten] = varianten[i];
        const QString stored = StoredName(name), former = TruncatedName(name);
        bool isNumber = false; // such a name may only be the position in the file
        name.toInt(&isNumber);
        for (const TVariante& each : Of(bahnNr)) {
            const bool hasPosten = !posten.isEmpty() && !each.Posten.isEmpty();
            const bool isNamed = EqualsIgnoreCase(each.ImportVar, stored);
            const bool isFormer = EqualsIgnoreCase(each.ImportVar, former);
            const bool isOpen = isNumber || isFormer || each.ImportVar.isEmpty();
            const int kept = CountCommonPostenIfSimilar(posten, each.Posten);
            const auto add = [&](int quality) {
                matches.emplace(std::tuple(quality, kept, isNamed), std::pair(i, each.TbNr));
            };
            if (hasPosten && each.Posten == posten) {
                add(isNamed ? Both : Controls);
            } else if (isOnlyOne || (isNamed && !isNumber)) {
                add(Name);
            } else if (hasPosten ? kept > 0 && isOpen : isFormer) {
                add(Corrected);
            }
        }
    }
    QList<int> numbers(varianten.size(), 0);
    for (const auto& [i, tbNr] : matches | std::views::values) {
        if (numbers[i] == 0 && !numbers.contains(tbNr)) numbers[i] = tbNr;
    }
    return numbers;
}

QList<int> TVarianten::FindTbNrsByStoredName(int bahnNr, const QString& stored) {
    QList<int> numbers;
    for (const TVariante& variante : Of(bahnNr)) {
        if (EqualsIgnoreCase(variante.ImportVar, stored)) numbers += variante.TbNr;
    }
    return numbers;
}

QList<int> TVarianten::FindTbNrsByName(int bahnNr, const QString& name) {
    return FindTbNrsByStoredName(bahnNr, StoredName(name));
}

QList<int> TVarianten::FindTbNrsByTruncatedName(int bahnNr, const QString& name) {
    return FindTbNrsByStoredName(bahnNr, TruncatedName(name));
}

QString TVarianten::StoredName(const QString& name) const {
    const TField& field = bahnTeilDB_.FieldByName(BahnTeil::ImportVar);
    return ::AsStored(field, ShortenName(FromAnsi(ToAnsi(name)), field.Def().Size));
}

QString TVarianten::TruncatedName(const QString& name) const {
    return ::AsStored(bahnTeilDB_.FieldByName(BahnTeil::ImportVar), name);
}

void CopyVarianteNumbers(int bahnNr, int formerBahnNr, const TKarteiTable& bahnTeilDB) {
    TTableCursor teile(bahnTeilDB);
    TVarianten varianten(teile);
    const QList<TVariante>& newVarianten = varianten.Of(bahnNr);
    const QList<int> numbers = varianten.FindStoredTbNrs(formerBahnNr, newVarianten);
    if (!std::ranges::is_permutation(numbers, newVarianten, {}, {}, &TVariante::TbNr)) return;
    TTableTransaction transaction({&teile});
    FilterBahnTeile(teile, bahnNr);
    teile.First();
    for (const int tbNr : numbers) {
        teile.StoreValues(teile.FieldList(BahnTeil::TbNr), {tbNr});
        teile.Next();
    }
    transaction.Commit();
}
