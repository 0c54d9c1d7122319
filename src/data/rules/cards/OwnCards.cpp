#include "data/rules/cards/OwnCards.h"

#include "data/rules/names/NameKey.h"
#include "data/rules/names/NoName.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/Dataset.h"

#include <QRegularExpression>

namespace {

// Beside each number "100>5001>x7b": x7b, who was entered with 100, was given 5001. Rented ones are
// negative.
constexpr std::array Numbers{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
constexpr std::array Notes{TeilnSt::Text1, TeilnSt::Text2};

// As long as the note has room for it.
QString SignOf(const TDataSet& runner) {
    const QString key = NameKey(runner.FieldByName(TeilnSt::Name).AsString() + ' ' +
                                runner.FieldByName(TeilnSt::Vorname).AsString());
    return QString::number(qChecksum(key.toUtf8()), 36);
}

// Without a match the text isn't ours, or there is none.
QRegularExpressionMatch NoteIn(const TField& text) {
    static const QRegularExpression note("^(-?\\d+)>(\\d+)>?(\\w*)$");
    return note.match(text.AsString());
}

// Of the person with that sign, who has the place or had it.
struct TCards {
    std::array<int, 2> Now{}, Entered{};

    explicit TCards(const TDataSet& runner) : TCards(runner, SignOf(runner)) {}
    TCards(const TDataSet& runner, const QString& sign) {
        for (std::size_t i = 0; i < Numbers.size(); ++i) {
            Now[i] = Entered[i] = runner.FieldByName(Numbers[i]).AsInteger();
            const QRegularExpressionMatch note = NoteIn(runner.FieldByName(Notes[i]));
            if (note.hasMatch() && note.captured(2).toInt() == Now[i]) {
                Entered[i] = note.captured(1).toInt();
                // Somebody else has his place now, and the given card, but not his own.
                const bool isHe = sign.startsWith(note.captured(3));
                if (!isHe && std::abs(Entered[i]) != Now[i]) Entered[i] = 0;
            }
            // Merged by a program that kept no notes.
            const bool isMerged = !runner.FieldByName(TeilnSt::MergeText).IsNull();
            if (i == 1 && isMerged && !note.hasMatch()) Entered[i] = 0;
        }
        const bool isKnown = Entered[0] < 0 || Entered[1] < 0 || !Given().isEmpty();
        if (runner.FieldByName(TeilnSt::MietChip).AsBoolean() && !isKnown) {
            Entered[Entered[1] > 0 ? 1 : 0] *= -1;
        }
    }

    QSet<int> Given() const {
        QSet<int> given(Now.begin(), Now.end());
        for (const int number : Entered) given -= std::abs(number);
        return given -= 0;
    }
};

} // namespace

void SetGivenCards(TDataSet& teilnStDB, int chipNr, int chipNrBck) {
    const std::array entered = TCards(teilnStDB).Entered, now{chipNr, chipNrBck};
    const bool isAsEntered = std::abs(entered[0]) == chipNr && entered[1] == 0 && chipNrBck == 0;
    const QString sign = SignOf(teilnStDB);
    for (std::size_t i = 0; i < now.size(); ++i) {
        teilnStDB.FieldByName(Numbers[i]).SetValue(IntToVar(now[i]));
        TField& note = teilnStDB.FieldByName(Notes[i]);
        if (!note.AsString().isEmpty() && !NoteIn(note).hasMatch()) continue;
        const QString text = QString("%1>%2>%3").arg(entered[i]).arg(now[i]).arg(sign);
        note.SetValue(isAsEntered ? QVariant() : QVariant(text.left(note.Size())));
    }
}

TGivenCards GivenCards(TDataSet& teilnStDB) {
    TGivenCards given;
    for (teilnStDB.First(); !teilnStDB.Eof(); teilnStDB.Next()) {
        given.Numbers += TCards(teilnStDB).Given();
        const QString sign = NoteIn(teilnStDB.FieldByName(Notes[0])).captured(3);
        if (SignOf(teilnStDB).startsWith(sign)) continue; // his record tells it
        const TCards noted(teilnStDB, sign);
        const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
        if (!noted.Given().isEmpty()) given.Entered[{team, sign}] = noted.Entered;
    }
    return given;
}

void TakeBackGivenCards(TDataSet& teilnStDB, const TGivenCards& given, bool keepsRented) {
    TCards cards(teilnStDB);
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    // Several of a team may have no name, and only their places tell them apart.
    if (!IsNoName(teilnStDB.FieldByName(TeilnSt::Name).Value())) {
        cards.Entered = given.Entered.value({team, SignOf(teilnStDB)}, cards.Entered);
    }
    for (std::size_t i = 0; i < Numbers.size(); ++i) {
        const int own = std::abs(cards.Entered[i]);
        const bool isOthers = own != cards.Now[i] && given.Numbers.contains(own);
        const bool isGivenBack = cards.Entered[i] < 0 && !keepsRented;
        teilnStDB.FieldByName(Numbers[i]).SetValue(IntToVar(isOthers || isGivenBack ? 0 : own));
        TField& note = teilnStDB.FieldByName(Notes[i]);
        if (NoteIn(note).hasMatch()) note.Clear();
    }
    const auto [first, second] = cards.Entered;
    const bool isRented = first < 0 || second < 0;
    if (keepsRented && first == 0 && second == 0) return; // "Gemietet" was said of no number
    teilnStDB.FieldByName(TeilnSt::MietChip).SetValue(keepsRented && isRented);
}
