#include "entries/rules/LaeuferCheck.h"

#include "data/race/ReadCard.h"
#include "data/rules/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/FilterText.h"

namespace {

constexpr int FirstJgg = 1900;
constexpr int LastJgg = 2100;

const char* const Geaendert = "Die Chipnummer wird geaendert.";

// "Hans Meier, 12  OLG Altdorf 1"; the table stands on him.
QString WhoIs(const TKarteiTable& runners) {
    QString text = (runners.FieldByName(TeilnSt::Vorname).AsString() + ' ' +
                    runners.FieldByName(TeilnSt::Name).AsString())
                       .trimmed();
    const auto open = [&](const char* table) {
        return TOwnTable(TKarteiTable(runners.DatabaseName(), table));
    };
    TOwnTable teams(open(Teiln::Table)), clubs(open(Club::Table));
    if (teams.Locate(Teiln::IdNr, runners.FieldByName(TeilnSt::StIdNr).Value())) {
        text += ", " + GetStaffelText(teams, clubs);
    }
    return text;
}

// Who has the chip in another team. The first runner with the number decides, in the order of teams
// and legs: in one team several may share a chip.
std::optional<QString> OtherHolder(const TKarteiTable& teilnStDB, int chipNr) {
    TOwnTable runners(teilnStDB);
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetFilter(FilterText(TeilnSt::ChipNr, chipNr));
    runners.SetFiltered(true);
    const bool isOther =
        !runners.IsEmpty() && runners.FieldByName(TeilnSt::StIdNr).AsInteger() !=
                                  teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    if (!isOther) return {};
    return WhoIs(runners);
}

void CheckChipNr(IEingabeCheck& check, const TKarteiTable& teilnStDB, const TChipLesung& lesung) {
    TField& field = teilnStDB.FieldByName(TeilnSt::ChipNr);
    if (field.IsNull()) return;
    const int chipNr = field.AsInteger();
    if (chipNr < 1) check.SetFehler(TeilnSt::ChipNr, "Fehlerhafte Chipnr.");
    check.CheckFehler();

    const std::optional<QString> holder = OtherHolder(teilnStDB, chipNr);
    if (holder &&
        !check.FrageNein(
            MLText("Doppelte Chipnummer:") + ' ' + QString::number(chipNr),
            MLText("Diese Chipnummer hat schon:") + ' ' + *holder + '\n' +
                MLText("Soll diese Chipnummer trotzdem fuer diesen Teilnehmer eingetragen "
                       "werden?"))) {
        if (chipNr == lesung.LetzteChipNr) field.SetValue(lesung.OrgChipNr);
        check.SetFehler(TeilnSt::ChipNr, "Chip schon vorhanden");
    }
    check.CheckFehler();

    if (!lesung.OrgChipNr.isNull() && chipNr == lesung.LetzteChipNr &&
        !check.Frage({}, Geaendert, false)) {
        field.SetValue(lesung.OrgChipNr);
        check.SetFehler(TeilnSt::ChipNr, Geaendert);
    }
    check.CheckFehler();
}

bool LocateKarte(TDataSet& cards, const TDataSet& teilnStDB) {
    return cards.Locate(Keys(Chip::IdNr, Chip::TbNr),
                        QVariantList{teilnStDB.FieldByName(TeilnSt::IdNr).Value(), 1});
}

TKartenFolge CheckKarte(IEingabeCheck& check, const TDataSet& teilnStDB,
                        const TKarteiTable& chipDB) {
    TOwnTable cards(chipDB);
    if (!LocateKarte(cards, teilnStDB)) return kfBleibt;
    TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    const bool isRead = IsReadCard(cards.FieldByName(Chip::ChipCnt).AsInteger(),
                                   cards.FieldByName(Chip::ChipNr).AsInteger());
    if (chipNr.IsNull()) {
        if (isRead &&
            !check.Frage(
                {},
                "Dieser Teilnehmer hatte den Chip bereits ausgelesen.\\\\nDie zugehoerigen "
                "Stempeldaten werden jetzt geloescht.",
                false)) {
            check.AbortAt(TeilnSt::ChipNr);
        }
        return kfLoeschen;
    }
    if (!isRead) return kfLoeschen;
    const QVariant cardNr = cards.FieldByName(Chip::ChipNr).Value();
    if (cardNr == chipNr.Value()) return kfBleibt;
    if (!check.Frage({}, Geaendert, false)) {
        chipNr.SetValue(cardNr);
        check.SetFehler(TeilnSt::ChipNr, Geaendert);
    }
    check.CheckFehler();
    return kfChipNr;
}

} // namespace

void CheckPerson(IEingabeCheck& check, const TDataSet& teilnStDB) {
    check.CheckEingabe(teilnStDB, Keys(TeilnSt::Name, TeilnSt::Maennlich));
    check.CheckFehler();
    const QVariant jgg = teilnStDB.FieldByName(TeilnSt::Jgg).Value();
    if (!jgg.isNull() && !IsInRange(jgg.toInt(), FirstJgg, LastJgg)) {
        check.SetFehler(TeilnSt::Jgg, "Jahrgang unzulaessig, bitte im Format JJJJ eingeben");
    }
    check.CheckFehler();
}

TKartenFolge CheckLaeufer(IEingabeCheck& check, TKarteiTable& teilnStDB, const TKarteiTable& chipDB,
                          const TLaeuferSpalten& spalten, const TChipLesung& lesung) {
    CheckPerson(check, teilnStDB);
    if (spalten.ChipNrBck && teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() &&
        !teilnStDB.FieldByName(TeilnSt::ChipNrBck).IsNull()) {
        check.SetFehler(TeilnSt::ChipNrBck, "Zusatz-Chips fuer Xtra-Strecken sind nicht moeglich.");
    }
    check.CheckFehler();
    if (!spalten.ChipNr) return kfBleibt;
    CheckChipNr(check, teilnStDB, lesung);
    return CheckKarte(check, teilnStDB, chipDB);
}

void FrageLeihchip(IEingabeCheck& check, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                   const std::function<bool(int chipNr)>& isLeihchip) {
    const TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB.FieldByName(TeilnSt::MietChip);
    if (chipNr.IsNull() || mietChip.AsBoolean() || !isLeihchip(chipNr.AsInteger())) return;
    TOwnTable cards(chipDB);
    if (LocateKarte(cards, teilnStDB)) return;
    mietChip.SetValue(check.Frage("Dieser Chip ist im Archiv als Leihchip definiert.",
                                  "Soll der Chip auch im Wettkampf als gemietet markiert werden?"));
}

void SaveKarte(TKartenFolge folge, const TDataSet& teilnStDB, TOwnTable& chipDB) {
    const QVariant runner = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (folge == kfLoeschen) {
        while (chipDB.Locate(Chip::IdNr, runner)) chipDB.Delete();
    } else if (folge == kfChipNr &&
               chipDB.Locate(Keys(Chip::IdNr, Chip::TbNr), QVariantList{runner, 1})) {
        chipDB.SetValues(chipDB.FieldList(Chip::ChipNr),
                         {teilnStDB.FieldByName(TeilnSt::ChipNr).Value()});
    }
}
