#include "entries/rules/FormerRunners.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "tables/dataset/FilterText.h"

static TPersonalData PersonalDataOf(const TKarteiTable& runner) {
    const QVariantList values =
        ValuesOf(runner.FieldList(Keys(TeilnSt::DBIdNr, TeilnSt::IOFIdNr, TeilnSt::ChipNr,
                                       TeilnSt::MietChip, TeilnSt::AdressIdNr)));
    TPersonalData data{values[0], values[1], values[2], values[3], {}};
    const QVariant& link = values[4];
    if (link.isNull()) return data;
    TTableCursor addresses(TKarteiTable(runner.DatabaseName(), Adress::Table));
    if (!addresses.Locate(Adress::IdNr, link)) return data;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        data.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return data;
}

static std::optional<TPersonalData> FindDataOfSameRunner(const TKarteiTable& teilnStDB,
                                                         int clubNr) {
    const TRunnerIdentity typed(teilnStDB);
    if (typed.HasNoName() || clubNr <= VakantClubNr) return {};
    TTableCursor runners(teilnStDB), teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    runners.SetFilter(FilterText(TeilnSt::Name, typed.Name));
    runners.SetFiltered(true);
    for (; !runners.Eof(); runners.Next()) {
        const bool isHere = runners.FieldByName(TeilnSt::IdNr).Value() ==
                            teilnStDB.FieldByName(TeilnSt::IdNr).Value();
        const QVariant team = runners.FieldByName(TeilnSt::StIdNr).Value();
        if (!isHere && TRunnerIdentity(runners).Key == typed.Key &&
            teams.Lookup(Teiln::IdNr, team, Teiln::ClubNr) == clubNr) {
            return PersonalDataOf(runners);
        }
    }
    return {};
}

bool IsPersonReplaced(const TDataSet& runner, bool isNewNameInClub) {
    const auto named = [](const TPersonKey& person) {
        return TRunnerIdentity({person.Name, person.Vorname, 0});
    };
    const TRunnerIdentity former = named(TPersonKey::BeforeEdit(runner)),
                          current = named(TPersonKey(runner));
    if (former.HasNoName()) return !current.HasNoName();
    if (LikenessOf(former, current)) return false;
    const auto keeps = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.AsString().isEmpty() && field.Value() == field.OldValue();
    };
    const bool isMarried = keeps(TeilnSt::Vorname) && keeps(TeilnSt::Jgg) && keeps(TeilnSt::ChipNr);
    return current.HasNoName() || isNewNameInClub || !isMarried;
}

std::optional<TPersonalData> TFormerRunners::Find(const TKarteiTable& teilnStDB, int clubNr) const {
    const QString key = TRunnerIdentity(teilnStDB).Key;
    if (key == TRunnerIdentity(TPersonKey::BeforeEdit(teilnStDB)).Key) return {};
    const auto inClub = FindDataOfSameRunner(teilnStDB, clubNr);
    const auto overwritten = typedOver_.find({clubNr, key});
    return inClub || overwritten == typedOver_.end() ? inClub : overwritten->second;
}

void TFormerRunners::RememberFormer(const TKarteiTable& teilnStDB, int clubNr) {
    const TRunnerIdentity former(TPersonKey::BeforeEdit(teilnStDB));
    TTableCursor runners(teilnStDB);
    const QVariant place = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (!former.HasNoName() && runners.Locate(TeilnSt::IdNr, place)) {
        typedOver_[{clubNr, former.Key}] = PersonalDataOf(runners);
    }
}
