#include "data/rules/ArchivClub.h"

#include "base/Abort.h"
#include "data/rules/ClubSearch.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/TableChanges.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"

// Appends a copy of the archive's address and returns its number.
static QVariant CopyAdress(TKarteiTable& adressDB, TDataSet& archivAdressDB) {
    adressDB.Append();
    InitAdressRec(adressDB);
    CopyRecordFields(archivAdressDB, adressDB);
    adressDB.FieldByName("IdNr").SetValue(GetNextIdNr(adressDB, {}, 1));
    adressDB.Post();
    return adressDB.FieldByName("IdNr").Value();
}

// The same for the club.
static QVariant CopyClub(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                         TDataSet& archivClubDB, TDataSet& archivAdressDB) {
    static const char* const adressFields[]{"AdressIdNr1", "AdressIdNr2", "AdressIdNr3"};
    clubDB.Append();
    InitClubRec(clubDB);
    CopyRecordFields(archivClubDB, clubDB);
    for (const char* field : adressFields) clubDB.FieldByName(field).Clear();
    if (!useArchivClubNr) clubDB.FieldByName("ClubNr").SetValue(GetNextClubNr(clubDB));
    clubDB.Post();

    for (const char* field : adressFields) {
        const QVariant idNr = archivClubDB.FieldByName(field).Value();
        if (idNr.isNull() || !archivAdressDB.Locate("IdNr", idNr)) continue;
        const QVariant newIdNr = CopyAdress(adressDB, archivAdressDB);
        clubDB.Edit();
        clubDB.FieldByName(field).SetValue(newIdNr);
        clubDB.Post();
    }
    return clubDB.FieldByName("ClubNr").Value();
}

bool InsertClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                          TDataSet& archivClubDB, TDataSet& archivAdressDB, bool keepQuiet) {
    try {
        TOwnTable clubs(clubDB);
        TOwnTable adressen(adressDB);
        TTableTransaction transaction({&clubs, &adressen});
        const QVariant clubNr =
            CopyClub(useArchivClubNr, clubs, adressen, archivClubDB, archivAdressDB);
        transaction.Commit();
        adressDB.Refresh();
        clubDB.Refresh();
        clubDB.Locate("ClubNr", clubNr);
        return true;
    } catch (const EAbort&) {
        // told already
    } catch (const std::exception&) {
        if (!keepQuiet) {
            ShowFehler(nullptr, MLText("Verein kann nicht eingefuegt werden") + ":\n" +
                                    GetClubText(archivClubDB.FieldByName("ClubNr").Value(),
                                                archivClubDB, true));
        }
    }
    adressDB.Cancel();
    clubDB.Cancel();
    return false;
}
