#include "data/rules/names/VakantClub.h"

#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllLanguages.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

bool IsVakantName(const QString& name) {
    return AllTranslations("Vakant").contains(name, Qt::CaseInsensitive);
}

void EnsureVakantClub(TDataSet& clubDB) {
    if (clubDB.Locate(Club::ClubNr, VakantClubNr)) return;
    clubDB.Append();
    InitClubRec(clubDB);
    clubDB.FieldByName(Club::ClubNr).SetValue(VakantClubNr);
    clubDB.FieldByName(Club::Ort).SetValue(MLText("Vakant"));
    clubDB.Post();
}

QSet<int> ReadVakantTeams(TDataSet& teilnDB) {
    QSet<int> teams;
    for (TRecordReader team(teilnDB); team.Next();) {
        if (team[Teiln::ClubNr] == VakantClubNr) teams += team[Teiln::IdNr].toInt();
    }
    return teams;
}
