#include "entries/rules/FormerRunners.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "imports/ImportLine.h"
#include "imports/LastLines.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

using TOwn = TOwnOfRunner;

namespace {

// Somebody in a team, or as he was there until he was typed over.
struct TFormer {
    QString Key; // his name as it is compared
    int Place;   // the IdNr of his record
    TOwn Own;
    std::map<QString, QString> Beside = {}; // "700/701" where 701 was typed over it
    int Turn = 0;                           // the later ones of the competition have higher ones
    int Team = 0;
    bool IsTypedOver = true;

    QString Had(const QString& field) const {
        const auto its = Beside.find(field);
        return its == Beside.end() ? QString() : its->second.section('/', 0, 0);
    }
};

constexpr auto TurnName = "Nr";

TFormer FormerOf(const TImportLine& line) {
    const auto idOf = [&](int field) {
        return line.Text(field).isEmpty() ? QVariant() : QVariant(line.Text(field));
    };
    TFormer former{line.Text(1), line.Int(2), {idOf(3), idOf(4), {}}};
    for (int i = 5; i < line.Count(); i += 2) {
        const QString name = line.Text(i);
        if (name == TurnName) {
            former.Turn = line.Int(i + 1);
            continue;
        }
        (BesideName.contains(name) ? former.Beside : former.Own.Adresse)[name] = line.Text(i + 1);
    }
    return former;
}

QString LineOf(const TFormer& former) {
    QStringList fields{former.Key,
                       QString::number(former.Place),
                       former.Own.DBIdNr.toString(),
                       former.Own.IOFIdNr.toString(),
                       TurnName,
                       QString::number(former.Turn)};
    for (const auto* texts : {&former.Own.Adresse, &former.Beside}) {
        for (const auto& [field, text] : *texts) fields << field << text.simplified();
    }
    return JoinFields(fields);
}

} // namespace

static TOwn OwnOf(const TKarteiTable& runner) {
    TOwn own{runner.FieldByName(TeilnSt::DBIdNr).Value(),
             runner.FieldByName(TeilnSt::IOFIdNr).Value(),
             {}};
    const QVariant link = runner.FieldByName(TeilnSt::AdressIdNr).Value();
    if (link.isNull()) return own;
    TOwnTable addresses(TKarteiTable(runner.DatabaseName(), Adress::Table));
    if (!addresses.Locate(Adress::IdNr, link)) return own;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        own.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return own;
}

// Of the team's club; the team itself stands last.
static std::vector<int> TeamsOfClub(const TKarteiTable& teilnStDB) {
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    TOwnTable teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    const QVariant club = teams.Lookup(Teiln::IdNr, team, Teiln::ClubNr);
    std::vector<int> its;
    for (TRecordReader other(teams, QStringList{Teiln::IdNr, Teiln::ClubNr}); other.Next();) {
        const bool isOther = other.Value(0) != team && other.Value(1) == club;
        if (isOther && club.toInt() > VakantClubNr) its.push_back(other.Value(0).toInt());
    }
    its.push_back(team);
    return its;
}

// Where the one who is being edited was typed over in his club, the last time last, and behind that
// where he stands now.
static std::vector<TFormer> FindInClub(const TKarteiTable& teilnStDB) {
    std::vector<TFormer> places;
    const QString key = TRunnerSigns(teilnStDB).Key;
    if (key.isEmpty()) return places;
    const std::vector<int> teams = TeamsOfClub(teilnStDB);
    const TLastLines lines(AktWK()->aktWKVerz, TLastLines::EntryWindow);
    for (const int team : teams) {
        const auto its = lines.All().find(team);
        if (its == lines.All().end()) continue;
        for (const QString& line : its->second) {
            TFormer former = FormerOf(TImportLine(line));
            former.Team = team;
            if (former.Key == key) places.push_back(former);
        }
    }
    std::ranges::stable_sort(places, {}, &TFormer::Turn);
    TOwnTable runners(teilnStDB);
    runners.SetIndexName(TeilnSt::ByStLNr);
    for (const int team : teams) {
        runners.SetRange({team}, {team});
        for (runners.First(); !runners.Eof(); runners.Next()) {
            const int place = runners.FieldByName(TeilnSt::IdNr).AsInteger();
            const bool isHere = place == teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
            if (isHere || TRunnerSigns(runners).Key != key) continue;
            TFormer& his = places.emplace_back(key, place, OwnOf(runners));
            his.Team = team;
            his.IsTypedOver = false;
            for (const QString& name : BesideName) {
                his.Beside[name] = runners.FieldByName(name).Value().toString();
            }
        }
    }
    return places;
}

// Father and son: another year of birth and another card were typed with the name.
static bool IsNamesake(const TKarteiTable& runner, const TFormer& his) {
    const auto differs = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.IsNull() && field.Value() != field.OldValue() && !his.Had(name).isEmpty() &&
               field.Value().toString() != his.Had(name);
    };
    return differs(TeilnSt::Jgg) && differs(TeilnSt::ChipNr);
}

// All that he has; he may have got more since.
static bool HasIdsOf(const TOwn& one, const TOwn& former) {
    const auto has = [](const QVariant& id, const QVariant& its) {
        return its.toString().isEmpty() || id == its;
    };
    return has(one.DBIdNr, former.DBIdNr) && has(one.IOFIdNr, former.IOFIdNr);
}

// He is stored in any case.
static void Keep(int team, TFormer former) {
    const auto isHe = [&](const QString& line) {
        const TFormer one = FormerOf(TImportLine(line));
        return one.Key == former.Key && one.Place == former.Place;
    };
    try {
        TLastLines::Change(AktWK()->aktWKVerz, TLastLines::EntryWindow, [&](TLastLines& lines) {
            QStringList its;
            for (const auto& [other, known] : lines.All()) {
                if (other == team) its = known;
                for (const QString& line : known) {
                    former.Turn = std::max(former.Turn, FormerOf(TImportLine(line)).Turn + 1);
                }
            }
            its.removeIf(isHe);
            lines.Keep(team, its << LineOf(former));
        });
    } catch (const EError&) {
        // Whoever is typed again has lost his ids.
    }
}

// Whom the club has had before is no new name of the one who stands there.
static bool IsReplaced(const TDataSet& runner, bool isKnown) {
    const auto named = [](const TLaeufer& its) { return TRunnerSigns({its.Name, its.Vorname, 0}); };
    const TRunnerSigns former = named(TLaeufer::Edited(runner)), now = named(TLaeufer(runner));
    if (former.IsNobody() || Compare(former, now)) return false;
    const auto keeps = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.AsString().isEmpty() && field.Value() == field.OldValue();
    };
    const bool isMarried = keeps(TeilnSt::Vorname) && keeps(TeilnSt::Jgg) && keeps(TeilnSt::ChipNr);
    return now.IsNobody() || isKnown || !isMarried;
}

bool IsSomebodyElse(const TDataSet& runner, bool isKnown) {
    const bool wasNobody = TRunnerSigns(TLaeufer::Edited(runner)).IsNobody();
    return wasNobody ? !TRunnerSigns(runner).IsNobody() : IsReplaced(runner, isKnown);
}

// Who isn't replaced has only got another name, and keeps what stands beside it now.
static std::map<QString, QString> TypedOver(const TDataSet& runner, bool isReplaced) {
    std::map<QString, QString> beside;
    for (const QString& name : BesideName) {
        const TField& field = runner.FieldByName(name);
        const QVariant his = isReplaced ? field.OldValue() : field.Value();
        beside[name] = his.toString() + '/' + field.Value().toString();
    }
    return beside;
}

static bool HasAnybodyElse(const TKarteiTable& runner, int chipNr) {
    const QVariant place = runner.FieldByName(TeilnSt::IdNr).Value();
    TOwnTable runners(runner);
    runners.SetFilter(FilterText(TeilnSt::ChipNr, chipNr));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const bool isHere = runners.FieldByName(TeilnSt::IdNr).Value() == place;
        const TRunnerSigns holder(runners); // nobody, where he has left and no one follows him yet
        if (!isHere && !holder.IsNobody() && holder.Key != TRunnerSigns(runner).Key) return true;
    }
    return false;
}

// Who was typed over in the same place gets back what stood there beside his name. Unless the card
// that stands there now was read, and so tells who has run, or his own has gone to somebody else.
static std::map<QString, QString> ComesBack(const TKarteiTable& runner, const TFormer& former) {
    TOwnTable cards(TKarteiTable(runner.DatabaseName(), Chip::Table));
    if (!IsSomebodyElse(runner, true) ||
        cards.Locate(Chip::IdNr, runner.FieldByName(TeilnSt::IdNr).Value()))
        return {};
    const int own = former.Had(TeilnSt::ChipNr).toInt();
    const bool isHis = own == runner.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (!isHis && HasAnybodyElse(runner, own)) return {};
    std::map<QString, QString> his;
    for (const auto& [name, texts] : former.Beside) {
        const bool isSame = runner.FieldByName(name).Value().toString() == texts.section('/', 1);
        if (isSame) his[name] = former.Had(name);
    }
    return his;
}

static const TFormer* FindHere(const std::vector<TFormer>& places, const TKarteiTable& runner) {
    const int place = runner.FieldByName(TeilnSt::IdNr).AsInteger();
    const auto his = std::ranges::find_if(
        places, [&](const TFormer& one) { return one.IsTypedOver && one.Place == place; });
    return his == places.end() ? nullptr : &*his;
}

TFormerChip FindFormerChip(const TKarteiTable& teilnStDB) {
    const std::vector<TFormer> places = FindInClub(teilnStDB);
    std::map<QString, QString> beside;
    for (const TFormer& his : places) {
        // What was before he came to this team counts no more.
        const bool isHere = his.Team == teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
        if (isHere) beside.clear();
        if (isHere || his.Had(TeilnSt::ChipNr).toInt() < 1) continue;
        for (const QString& name : BesideName) beside[name] = his.Had(name);
    }
    const bool isFree =
        !beside.empty() && !HasAnybodyElse(teilnStDB, beside[TeilnSt::ChipNr].toInt());
    if (isFree) return {.Beside = beside};
    const TFormer* const here = FindHere(places, teilnStDB);
    return {.ComesBack = here && ComesBack(teilnStDB, *here).contains(TeilnSt::ChipNr)};
}

std::optional<TOwn> ExchangeRunner(const TKarteiTable& teilnStDB, bool isFromArchiv) {
    const int place = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const std::vector<TFormer> places = FindInClub(teilnStDB);

    // Of two with the same name he is the one who was here, and has what is known of him last.
    const TFormer* const wasHere = FindHere(places, teilnStDB);
    std::optional<TOwn> own;
    for (const TFormer& his : places) {
        const bool isHe = wasHere ? HasIdsOf(his.Own, wasHere->Own) : !IsNamesake(teilnStDB, his);
        if (isHe) own = his.Own;
    }

    const TRunnerSigns former(TLaeufer::Edited(teilnStDB));
    const bool isReplaced = IsReplaced(teilnStDB, own.has_value());
    if (wasHere) {
        for (const auto& [name, text] : ComesBack(teilnStDB, *wasHere)) {
            teilnStDB.FieldByName(name).SetValue(text);
        }
    }
    std::optional<TFormer> here;
    TOwnTable runners(teilnStDB);
    if (!former.IsNobody() && runners.Locate(TeilnSt::IdNr, place)) {
        here = {former.Key, place, OwnOf(runners), TypedOver(teilnStDB, isReplaced)};
        Keep(teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger(), *here);
    }
    if (isFromArchiv) return own;
    if (isReplaced) return own.value_or(TOwn());
    // Only spelt as before: he has what is his.
    if (here && wasHere && HasIdsOf(here->Own, wasHere->Own)) return {};
    return own;
}
