#include "entries/rules/Runners.h"

#include "data/rules/names/NameKey.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

QString RunnerKey(const QString& name, const QString& vorname) {
    const QString key = NameKey(name + ' ' + vorname);
    if (key.startsWith("n.n.") || key == MLText("N.N.").toCaseFolded()) return {};
    QStringList words = key.split(' ');
    words.sort();
    return words.join(' ');
}

TRunnerIdentity::TRunnerIdentity(const TPersonKey& runner, int lNr, QString dBIdNr, QString iOFIdNr)
    : TPersonKey(runner),
      LNr(lNr),
      DBIdNr(std::move(dBIdNr)),
      IOFIdNr(std::move(iOFIdNr)),
      Key(RunnerKey(Name, Vorname)) {}

TRunnerIdentity::TRunnerIdentity(const TDataSet& teilnStDB)
    : TRunnerIdentity(TPersonKey(teilnStDB), teilnStDB.FieldByName(TeilnSt::LNr).AsInteger(),
                      teilnStDB.FieldByName(TeilnSt::DBIdNr).AsString(),
                      teilnStDB.FieldByName(TeilnSt::IOFIdNr).AsString()) {}

TRunnerIdentity::TRunnerIdentity(TRecordReader& record)
    : TRunnerIdentity({record[TeilnSt::Name].toString(), record[TeilnSt::Vorname].toString(),
                       record[TeilnSt::ChipNr].toInt()},
                      record[TeilnSt::LNr].toInt(), record[TeilnSt::DBIdNr].toString(),
                      record[TeilnSt::IOFIdNr].toString()) {}

// Returns whether the words differ only in one place, and by at most a third of their letters:
// "Meier" and "Maier".
static bool DifferInFewLetters(const QString& word, const QString& other) {
    const auto [shorter, longer] = std::minmax({word.size(), other.size()});
    const qsizetype same = std::ranges::mismatch(word, other).in1 - word.begin();
    qsizetype behind = 0;
    while (behind < shorter - same &&
           word[word.size() - 1 - behind] == other[other.size() - 1 - behind])
        ++behind;
    return 3 * (longer - same - behind) <= longer;
}

static std::pair<QStringList, QStringList> UnmatchedWords(const QString& key,
                                                          const QString& other) {
    QStringList words = key.split(' '), others = other.split(' ');
    words.removeIf([&](const QString& word) { return others.removeOne(word); });
    return {words, others};
}

bool AreNamesSimilar(const QString& key, const QString& other) {
    auto [words, others] = UnmatchedWords(key, other);
    if (words.size() > others.size()) std::swap(words, others);
    return std::ranges::all_of(words, [&](const QString& word) {
        return std::ranges::any_of(others, [&](const QString& otherWord) {
            return otherWord.startsWith(word) || word.startsWith(otherWord) ||
                   DifferInFewLetters(word, otherWord);
        });
    });
}

static bool IsSameId(const QString& id, const QString& other) {
    return !id.isEmpty() && id.compare(other, Qt::CaseInsensitive) == 0;
}

static bool HaveDifferentIds(const TRunnerIdentity& a, const TRunnerIdentity& b) {
    const auto areOthers = [](const QString& id, const QString& other) {
        return !id.isEmpty() && !other.isEmpty() && !IsSameId(id, other);
    };
    return areOthers(a.DBIdNr, b.DBIdNr) || areOthers(a.IOFIdNr, b.IOFIdNr);
}

static bool HaveCommonId(const TRunnerIdentity& a, const TRunnerIdentity& b) {
    return IsSameId(a.DBIdNr, b.DBIdNr) || IsSameId(a.IOFIdNr, b.IOFIdNr);
}

// If the ids differ, the same card doesn't prove the same person: the card may have been passed on.
bool AreSameByIdOrChip(const TRunnerIdentity& a, const TRunnerIdentity& b) {
    const bool isSameCard = a.ChipNr > 0 && a.ChipNr == b.ChipNr;
    return HaveCommonId(a, b) || (isSameCard && !HaveDifferentIds(a, b));
}

static bool ContainsVornameOf(const TRunnerIdentity& a, const TRunnerIdentity& b) {
    const QString vorname = RunnerKey({}, b.Vorname);
    return !vorname.isEmpty() && UnmatchedWords(vorname, a.Key).first.isEmpty();
}

TLikeness LikenessOf(const TRunnerIdentity& a, const TRunnerIdentity& b) {
    if (a.HasNoName() || b.HasNoName()) return lkNone;
    if (a.Key == b.Key) return lkSameName;
    const auto isPart = [&] {
        const bool isAny = UnmatchedWords(a.Key, b.Key).first.size() <= a.Key.count(' ');
        return HaveCommonId(a, b) ? isAny : ContainsVornameOf(a, b) || ContainsVornameOf(b, a);
    };
    if (AreSameByIdOrChip(a, b) && isPart()) return lkSameId;
    return !HaveDifferentIds(a, b) && AreNamesSimilar(a.Key, b.Key) ? lkSimilarName : lkNone;
}
