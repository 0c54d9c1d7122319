#include "data/rules/names/ArchivClub.h"

#include "data/rules/TableChanges.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"

// Appends a copy of the archive's address and returns its number.
static QVariant AppendAdressFromArchiv(bool useArchivNr, TKarteiTable& adressDB,
                                       TDataSet& archivAdressDB) {
    const bool keepsNr =
        useArchivNr &&
        !adressDB.Locate(Adress::IdNr, archivAdressDB.FieldByName(Adress::IdNr).Value());
    adressDB.Append();
    InitAdressRec(adressDB);
    CopyRecordFields(archivAdressDB, adressDB);
    if (!keepsNr) adressDB.FieldByName(Adress::IdNr).SetValue(GetNextIdNr(adressDB, {}, 1));
    adressDB.Post();
    return adressDB.FieldByName(Adress::IdNr).Value();
}

// Appends a copy of the archive's club with its addresses, and returns its number.
static QVariant AppendClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB,
                                     TKarteiTable& adressDB, TDataSet& archivClubDB,
                                     TDataSet& archivAdressDB) {
    static const char* const adressFields[]{"AdressIdNr1", "AdressIdNr2", "AdressIdNr3"};
    clubDB.Append();
    InitClubRec(clubDB);
    CopyRecordFields(archivClubDB, clubDB);
    for (const char* field : adressFields) clubDB.FieldByName(field).Clear();
    if (!useArchivClubNr) clubDB.FieldByName(Club::ClubNr).SetValue(GetNextClubNr(clubDB));
    clubDB.Post();

    for (const char* field : adressFields) {
        const QVariant idNr = archivClubDB.FieldByName(field).Value();
        if (idNr.isNull() || !archivAdressDB.Locate(Adress::IdNr, idNr)) continue;
        const QVariant newIdNr = AppendAdressFromArchiv(useArchivClubNr, adressDB, archivAdressDB);
        clubDB.Edit();
        clubDB.FieldByName(field).SetValue(newIdNr);
        clubDB.Post();
    }
    return clubDB.FieldByName(Club::ClubNr).Value();
}

void InsertClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                          TDataSet& archivClubDB, TDataSet& archivAdressDB) {
    try {
        TTableCursor clubs(clubDB);
        TTableCursor adressen(adressDB);
        TTableTransaction transaction({&clubs, &adressen});
        const QVariant clubNr =
            AppendClubFromArchiv(useArchivClubNr, clubs, adressen, archivClubDB, archivAdressDB);
        transaction.Commit();
        adressDB.Refresh();
        clubDB.Refresh();
        clubDB.Locate(Club::ClubNr, clubNr);
    } catch (const std::exception&) {
        adressDB.Cancel();
        clubDB.Cancel();
        const QString club =
            GetClubText(archivClubDB.FieldByName(Club::ClubNr).Value(), archivClubDB, true);
        throw EError((MLText("Verein kann nicht eingefuegt werden") + ":\n" + club).toStdString());
    }
}
