#include "entries/rules/FormerPayments.h"

#include "data/competition/OLWKDaten.h"
#include "data/race/ListClub.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVUpgrade.h"
#include "entries/rules/Rechnung.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/Files.h"

static constexpr char FormerTable[] = "Zahlung";

// Each club gets what its teams had paid otherwise than their marks say, so that its bill stays as
// it was. Returns what teams without a club had paid.
static QStringList TakeRecords(const TKarteiTable& former, const TOLWKDaten& wk) {
    const TMeldungen meldungen = ReadMeldungen(wk);
    TOwnTable payments(former), clubDB(wk.CreateWKTable(Club::Table));
    TTableTransaction transaction({&payments, &clubDB});
    for (TOwnTable* table : {&payments, &clubDB}) table->Refresh();
    std::map<int, TCents> clubs;
    QStringList ohneVerein;
    for (payments.First(); !payments.IsEmpty(); payments.Delete()) {
        const TMldStaffel* const staffel =
            meldungen.FindStaffel(payments.FieldByName("StIdNr").AsInteger());
        // The sum belongs to the mark with which it was stored. Who has left has taken his along.
        if (!staffel || staffel->Bezahlt != payments.FieldByName("Bezahlt").AsBoolean() ||
            staffel->Club->ClubNr == VakantClubNr) {
            continue;
        }
        const TCents paid = ToCents(payments.FieldByName("Gezahlt").AsFloat());
        const TCents more = paid - StaffelRechnung(*staffel, wk).Bezahlt;
        if (more == 0) continue;
        if (staffel->Club->ClubNr != OhneClubNr) {
            clubs[staffel->Club->ClubNr] += more;
        } else {
            ohneVerein += QStringList{staffel->StartNr.toString(), staffel->StBez,
                                      staffel->Kat->KatKurz, BetragFeldToRptStr(FromCents(paid))}
                              .join("  ")
                              .trimmed();
        }
    }
    for (const auto& [clubNr, more] : clubs) BookAtClub(clubDB, clubNr, more);
    transaction.Commit();
    return ohneVerein;
}

static void Book(const TOLWKDaten& wk) {
    TKarteiTable former = wk.CreateWKTable(FormerTable);
    QStringList ohneVerein;
    try {
        if (!former.Exists()) return;
        ohneVerein = TakeRecords(former, wk);
        former.DeleteTable();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(nullptr, error, FormerTable); // the next opening tries again
        const auto* const damage = dynamic_cast<const EKarteiEngineError*>(&error);
        const bool isDamaged = damage && NeedsRepair(*damage) &&
                               damage->Names.TableName.find(FormerTable) != std::string::npos;
        const QString file = FindPath(WithSlash(wk.aktWKVerz) + FormerTable + ".dat");
        if (isDamaged) QFile::rename(file, file + ".defekt"); // it is told once
    }
    if (ohneVerein.isEmpty()) return;
    ShowMeldung(nullptr, "Bezahlt",
                MLText("Diese Staffeln ohne Verein haben einen anderen Betrag bezahlt, als ihre "
                       "Rechnung jetzt sagt. Notieren Sie ihn:") +
                    '\n' + ohneVerein.join('\n'));
}

void InstallFormerPayments() {
    BookFormerPayments = Book;
}
