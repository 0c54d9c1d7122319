#include "data/rules/OwnCards.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/Dataset.h"

#include <array>

namespace {

// Beside each number "100>5001": entered with 100, given 5001. Rented ones are negative.
constexpr std::array Numbers{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
constexpr std::array Notes{TeilnSt::Text1, TeilnSt::Text2};
constexpr QChar Mark = '>';

struct TCards {
    std::array<int, 2> Now{}, Entered{};

    explicit TCards(const TDataSet& runner) {
        for (std::size_t i = 0; i < Numbers.size(); ++i) {
            Now[i] = Entered[i] = runner.FieldByName(Numbers[i]).AsInteger();
            const QStringList note = runner.FieldByName(Notes[i]).AsString().split(Mark);
            const bool isNoted = note.size() == 2;
            if (isNoted && note[1].toInt() == Now[i]) Entered[i] = note[0].toInt();
            // Merged by a program that kept no notes.
            const bool isMerged = !runner.FieldByName(TeilnSt::MergeText).IsNull();
            if (i == 1 && isMerged && !isNoted) Entered[i] = 0;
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
    for (std::size_t i = 0; i < now.size(); ++i) {
        const QString note = QString::number(entered[i]) + Mark + QString::number(now[i]);
        teilnStDB.FieldByName(Numbers[i]).SetValue(IntToVar(now[i]));
        teilnStDB.FieldByName(Notes[i]).SetValue(isAsEntered ? QVariant() : QVariant(note));
    }
}

QSet<int> GivenCards(TDataSet& teilnStDB) {
    QSet<int> given;
    for (teilnStDB.First(); !teilnStDB.Eof(); teilnStDB.Next()) given += TCards(teilnStDB).Given();
    return given;
}

void TakeBackGivenCards(TDataSet& teilnStDB, const QSet<int>& given, bool keepsRented) {
    const TCards cards(teilnStDB);
    for (std::size_t i = 0; i < Numbers.size(); ++i) {
        const int own = std::abs(cards.Entered[i]);
        const bool isOthers = own != cards.Now[i] && given.contains(own);
        const bool isGivenBack = cards.Entered[i] < 0 && !keepsRented;
        teilnStDB.FieldByName(Numbers[i]).SetValue(IntToVar(isOthers || isGivenBack ? 0 : own));
        TField& note = teilnStDB.FieldByName(Notes[i]);
        if (note.AsString().contains(Mark)) note.Clear();
    }
    if (!keepsRented) teilnStDB.FieldByName(TeilnSt::MietChip).SetValue(false);
}
