#include "entries/rules/FormerRunners.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Runners.h"
#include "imports/ImportLine.h"
#include "imports/LastLines.h"
#include "tables/dataset/FilterText.h"

using TOwn = TOwnOfRunner;

namespace {

struct TFormer {
    QString Key; // his name as it is compared
    int Place;   // the IdNr of his record
    TOwn Own;
    std::map<QString, QString> Beside = {}; // what was typed over with his name: "700/701"
};

TFormer FormerOf(const TImportLine& line) {
    const auto idOf = [&](int field) {
        return line.Text(field).isEmpty() ? QVariant() : QVariant(line.Text(field));
    };
    TFormer former{line.Text(1), line.Int(2), {idOf(3), idOf(4), {}}};
    for (int i = 5; i < line.Count(); i += 2) {
        const QString name = line.Text(i);
        (BesideName.contains(name) ? former.Beside : former.Own.Adresse)[name] = line.Text(i + 1);
    }
    return former;
}

QString LineOf(const TFormer& former) {
    QStringList fields{former.Key, QString::number(former.Place), former.Own.DBIdNr.toString(),
                       former.Own.IOFIdNr.toString()};
    for (const auto* texts : {&former.Own.Adresse, &former.Beside}) {
        for (const auto& [field, text] : *texts) fields << field << text.simplified();
    }
    return JoinFields(fields);
}

} // namespace

static TOwn OwnOf(const TDataSet& runner, TOwnTable& addresses) {
    TOwn own{runner.FieldByName(TeilnSt::DBIdNr).Value(),
             runner.FieldByName(TeilnSt::IOFIdNr).Value(),
             {}};
    const QVariant link = runner.FieldByName(TeilnSt::AdressIdNr).Value();
    if (link.isNull() || !addresses.Locate(Adress::IdNr, link)) return own;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        own.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return own;
}

// All that he has; he may have got more since.
static bool HasIdsOf(const TOwn& one, const TOwn& former) {
    const auto has = [](const QVariant& id, const QVariant& its) {
        return its.toString().isEmpty() || id == its;
    };
    return has(one.DBIdNr, former.DBIdNr) && has(one.IOFIdNr, former.IOFIdNr);
}

// He is stored in any case.
static void Keep(int team, std::vector<TFormer> formers, const TFormer& former) {
    std::erase_if(formers, [&](const TFormer& one) {
        return one.Key == former.Key && one.Place == former.Place;
    });
    formers.push_back(former);
    QStringList its;
    for (const TFormer& one : formers) its += LineOf(one);
    try {
        TLastLines::Change(AktWK()->aktWKVerz, TLastLines::EntryWindow,
                           [&](TLastLines& lines) { lines.Keep(team, its); });
    } catch (const EError&) {
        // Whoever is typed again has lost his ids.
    }
}

// Whoever was in the team before is no new name of the one who stands there.
static bool IsReplaced(const TDataSet& runner, bool wasInTeam) {
    const auto named = [](const TLaeufer& its) { return TRunnerSigns({its.Name, its.Vorname, 0}); };
    const TRunnerSigns former = named(TLaeufer::Edited(runner)), now = named(TLaeufer(runner));
    if (former.IsNobody() || Compare(former, now)) return false;
    const auto keeps = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.AsString().isEmpty() && field.Value() == field.OldValue();
    };
    const bool isMarried = keeps(TeilnSt::Vorname) && keeps(TeilnSt::Jgg) && keeps(TeilnSt::ChipNr);
    return now.IsNobody() || wasInTeam || !isMarried;
}

static std::map<QString, QString> TypedOver(const TDataSet& runner) {
    std::map<QString, QString> beside;
    for (const QString& name : BesideName) {
        const QVariant now = runner.FieldByName(name).Value();
        const QVariant former = runner.FieldByName(name).OldValue();
        const bool isNoted = now != former || name == TeilnSt::MietChip;
        if (isNoted) beside[name] = former.toString() + '/' + now.toString();
    }
    return beside;
}

static QString FormerText(const std::map<QString, QString>& beside, const char* name) {
    const auto its = beside.find(name);
    return its == beside.end() ? QString() : its->second.section('/', 0, 0);
}

TEigenerChip ChipOfOtherTeam(const TKarteiTable& teilnStDB) {
    const QString key = TRunnerSigns(teilnStDB).Key;
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    TOwnTable runners(teilnStDB), teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    const auto clubOf = [&](int idNr) { return teams.Lookup(Teiln::IdNr, idNr, Teiln::ClubNr); };
    const auto isOther = [&, club = clubOf(team)](int idNr) {
        return idNr != team && clubOf(idNr) == club;
    };
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const int chipNr = runners.FieldByName(TeilnSt::ChipNr).AsInteger();
        if (chipNr > 0 && TRunnerSigns(runners).Key == key &&
            isOther(runners.FieldByName(TeilnSt::StIdNr).AsInteger())) {
            return {chipNr, runners.FieldByName(TeilnSt::MietChip).AsBoolean()};
        }
    }
    const TLastLines lines(AktWK()->aktWKVerz, TLastLines::EntryWindow);
    for (const auto& [other, its] : lines.All()) {
        for (const QString& line : its) {
            const TFormer former = FormerOf(TImportLine(line));
            const int chipNr = FormerText(former.Beside, TeilnSt::ChipNr).toInt();
            if (chipNr < 1 || former.Key != key || !isOther(other.IdNr)) continue;
            return {chipNr, FormerText(former.Beside, TeilnSt::MietChip) == "true"};
        }
    }
    return {};
}

static bool HasAnybodyElse(const TKarteiTable& runner, int chipNr) {
    const auto who = [](const TDataSet& its) {
        return std::pair(its.FieldByName(TeilnSt::StIdNr).AsInteger(), TRunnerSigns(its).Key);
    };
    TOwnTable runners(runner);
    runners.SetFilter(FilterText(TeilnSt::ChipNr, chipNr));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        if (who(runners) != who(runner)) return true;
    }
    return false;
}

// Unless the card that stands there was read, and so tells who has run, or his own has gone to
// somebody else.
static void TakeBack(const TKarteiTable& runner, const std::map<QString, QString>& beside) {
    const auto formerOf = [](const QString& texts) { return texts.section('/', 0, 0); };
    TOwnTable cards(TKarteiTable(runner.DatabaseName(), Chip::Table));
    if (cards.Locate(Chip::IdNr, runner.FieldByName(TeilnSt::IdNr).Value())) return;
    const auto card = beside.find(TeilnSt::ChipNr);
    if (card != beside.end() && HasAnybodyElse(runner, formerOf(card->second).toInt())) return;
    for (const auto& [name, texts] : beside) {
        TField& field = runner.FieldByName(name);
        if (field.Value().toString() == texts.section('/', 1)) field.SetValue(formerOf(texts));
    }
}

std::optional<TOwn> ExchangeRunner(const TKarteiTable& teilnStDB, const TKarteiTable& adressDB,
                                   bool isFromArchiv) {
    const int place = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    const QString key = TRunnerSigns(teilnStDB).Key;
    const TLastLines lines(AktWK()->aktWKVerz, TLastLines::EntryWindow);
    std::vector<TFormer> formers;
    if (const auto its = lines.All().find(team); its != lines.All().end()) {
        for (const QString& line : its->second) formers.push_back(FormerOf(TImportLine(line)));
    }
    // So most runners are entered, and needn't wait for the tables.
    const bool wasNobody = TRunnerSigns(TLaeufer::Edited(teilnStDB)).IsNobody();
    if (wasNobody && formers.empty()) return {};

    // Of two with the same name he is the one who was here, and has what is known of him last.
    const auto wasHere = std::ranges::find_if(
        formers, [&](const TFormer& one) { return one.Key == key && one.Place == place; });
    const bool isBack = wasHere != formers.end();
    std::optional<TOwn> own;
    const auto learn = [&](const TOwn& known) {
        if (!isBack || HasIdsOf(known, wasHere->Own)) own = known;
    };
    for (const TFormer& one : formers) {
        if (one.Key == key) learn(one.Own);
    }

    std::optional<TFormer> here;
    TOwnTable runners(teilnStDB), addresses(adressDB);
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const TRunnerSigns runner(runners);
        if (runner.IsNobody()) continue;
        if (runners.FieldByName(TeilnSt::IdNr).AsInteger() == place) {
            here = {runner.Key, place, OwnOf(runners, addresses)};
        } else if (runner.Key == key) {
            learn(OwnOf(runners, addresses));
        }
    }

    const bool isReplaced = IsReplaced(teilnStDB, own.has_value());
    if (isBack && (isReplaced || wasNobody)) TakeBack(teilnStDB, wasHere->Beside);
    if (here && isReplaced) here->Beside = TypedOver(teilnStDB);
    if (here) Keep(team, formers, *here);
    if (isFromArchiv) return own;
    if (isReplaced) return own.value_or(TOwn());
    // Only spelt as before: he has what is his.
    if (here && isBack && HasIdsOf(here->Own, wasHere->Own)) return {};
    return own;
}
