#include "entries/import/clubs/ClubLineImport.h"

#include "data/rules/names/ArchivClub.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NameKey.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/TeamImport.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/CutTexts.h"

namespace {

constexpr int FirstAdresse = 8;

const QStringList ClubFields{Club::Abk, Club::Ort, Club::Nat, Club::ClubOrt, Club::Region};

int ClubNrOf(const TDataSet& clubDB) {
    return clubDB.FieldByName(Club::ClubNr).AsInteger();
}

QStringList ClubTextsOf(const TDataSet& clubDB) {
    QStringList texts;
    for (const QString& field : ClubFields) texts += clubDB.FieldByName(field).AsString();
    return texts;
}

} // namespace

// --- A line ---

QString TClubLineImport::ClubKeyOf(const TImportLine& line, int firstField) {
    return NameKey(line.Texts(firstField, 3).join(';'));
}

// Returns only the fields that differ from `former`. A changed address keeps all its fields, since
// the import finds the stored address by the person's name.
static TImportLine ChangesOfClub(const TImportLine& line, const TImportLine& former) {
    QStringList fields = line.ChangesSince(former).Texts(1, line.Count());
    for (int first = FirstAdresse; first <= line.Count(); first += AdressFieldCount) {
        if (line.Texts(first, AdressFieldCount) == former.Texts(first, AdressFieldCount)) continue;
        for (int i = first; i < std::min(first + AdressFieldCount, line.Count() + 1); ++i) {
            fields[i - 1] = line.Text(i);
        }
    }
    return TImportLine::FromFields(line.Raw(), fields);
}

bool TClubLineImport::ImportClubLine(const TImportLine& line) {
    if (!ImportClubFields(line, NrField)) return false;
    if (aktClubNr < 0 || match_ == mtFromArchiv) return true;
    const auto former = FormerClubs.constFind(ClubKeyOf(line, NrField));
    // Imports only addresses that have changed since the last import. But if the stored club has no
    // address, imports all, since the club may have been deleted and created again.
    const bool hasAdresse = !std::ranges::all_of(ValuesOf(AdressLinks(clubDB_)), &QVariant::isNull);
    const bool isOld = match_ == mtExisting && former != FormerClubs.constEnd() && hasAdresse;
    ImportClubAdressen(isOld ? ChangesOfClub(line, former->Line) : line, FirstAdresse, clubDB_,
                       adressDB_, AdressCounts, protokoll_);
    return true;
}

bool TClubLineImport::ImportClubFields(const TImportLine& line, int firstField) {
    const int lineClubNr = aktClubNr = line.Int(firstField);
    for (int i = 0; i < ClubFields.size(); ++i) {
        clubTexts_[i] = AsStored(clubDB_.FieldByName(ClubFields[i]), line.Text(firstField + 1 + i));
    }
    if (aktClubNr <= 0 && !HasName()) {
        aktClubNr = -1;
        return true;
    }
    const QString refusal =
        "+++ " + MLText("Nicht importiert") + ' ' + MLText("Vereinsangaben unvollstaendig");
    const auto found = FormerClubs.constFind(ClubKeyOf(line, firstField));
    const TFormerClub* const former = found == FormerClubs.constEnd() ? nullptr : &*found;
    const QString failure = CatchRejection(refusal, [&] {
        match_ = MatchClubAndSetNr(lineClubNr, former);
        if (match_ == mtExisting && former) {
            const TImportLine news = line.ChangesSince(former->Line);
            for (int i = 0; i < clubTexts_.size(); ++i) {
                if (news.Text(firstField + 1 + i).isEmpty()) clubTexts_[i].clear();
            }
        }
        if (match_ == mtExisting) MergeStoredTexts(line, firstField);
        CompleteAndCheckClubName(match_);
        StoreClub(match_, lineClubNr);
        for (int i = 0; match_ == mtNew && i < ClubFields.size(); ++i) {
            TCutTexts::ReportIfCut(clubDB_.FieldByName(ClubFields[i]),
                                   line.Text(firstField + 1 + i));
        }
    });
    if (failure.isEmpty()) return true;
    clubDB_.Cancel();
    ++ClubCounts.Fehler;
    LogClub(refusal);
    return false;
}

QString TClubLineImport::ClubProtokollText() const {
    return (aktClubNr < 0 ? "$$" : QString::number(aktClubNr)) + ' ' +
           FormatClubOrtAbk(clubTexts_[1], clubTexts_[0]);
}

// --- Finding the club. A club to be copied is ArchivClubDB's current record ---

TClubLineImport::TMatch TClubLineImport::MatchClubAndSetNr(int lineClubNr,
                                                           const TFormerClub* former) {
    if (IsVakantName(Ort())) {
        EnsureVakantClub(clubDB_); // a new competition has none
        aktClubNr = VakantClubNr;
        return mtExisting;
    }
    if (const std::optional<int> found = LocateNamedClub(clubDB_, lineClubNr, Abk(), Ort())) {
        aktClubNr = *found;
        return mtExisting;
    }
    if (former && clubDB_.Locate(Club::ClubNr, former->ClubNr)) {
        aktClubNr = former->ClubNr;
        LogKeptClubName();
        return mtExisting;
    }
    const bool isInArchiv =
        ArchivClubDB && LocateNamedClub(*ArchivClubDB, HasName() ? -1 : lineClubNr, Abk(), Ort());
    aktClubNr = ComputeClubNr(lineClubNr, isInArchiv);
    return isInArchiv ? mtFromArchiv : mtNew;
}

void TClubLineImport::LogKeptClubName() {
    if (loggedClubNrs_.contains(aktClubNr)) return;
    loggedClubNrs_.insert(aktClubNr);
    const QStringList stored = ClubTextsOf(clubDB_);
    protokoll_.LogChange("Vereine", KeptDeskChangeText,
                         FormatClubAbkOrt(stored[1], stored[0]) + " (" +
                             FormatClubAbkOrt(Ort(), Abk()) + ')');
}

int TClubLineImport::ComputeClubNr(int lineClubNr, bool isInArchiv) {
    if (isInArchiv && UsearchivClubNr) {
        return UnusedClubNr(clubDB_, ClubNrOf(*ArchivClubDB), reserved_);
    }
    if (lineClubNr <= 0 && ArchivClubDB && UsearchivClubNr) {
        int clubNr = FirstClubNrBeyondArchiv;
        while (reserved_.contains(clubNr) || clubDB_.Locate(Club::ClubNr, clubNr)) ++clubNr;
        return clubNr;
    }
    return UnusedClubNr(clubDB_, lineClubNr, reserved_);
}

// Completes the line's texts with the stored ones. If another program has written the club's whole
// name into Ort ("OLG Altdorf"), uses the stored Ort and Abk.
void TClubLineImport::MergeStoredTexts(const TImportLine& line, int firstField) {
    clubDB_.Locate(Club::ClubNr, aktClubNr);
    const QStringList stored = ClubTextsOf(clubDB_);
    if (aktClubNr == VakantClubNr) { // its name may be in another language
        for (int i = 0; i < clubTexts_.size(); ++i) clubTexts_[i] = stored[i];
        return;
    }
    const bool isOwn = line.IsFromOwnExport() && line.Int(firstField) == aktClubNr;
    const bool isSameName = !isOwn && IsSpellingVariant(FormatClubAbkOrt(Ort(), Abk()),
                                                        FormatClubAbkOrt(stored[1], stored[0]));
    const bool hasWholeName = !isOwn && Abk().isEmpty() && !Ort().isEmpty() && !stored[0].isEmpty();
    if (!HasName() || isSameName || hasWholeName) {
        Abk() = stored[0];
        Ort() = stored[1];
    }
    for (int i = 0; i < clubTexts_.size(); ++i) {
        const bool isStated =
            isOwn ? line.OverwritesField(firstField + 1 + i) : !clubTexts_[i].isEmpty();
        if (!isStated) clubTexts_[i] = stored[i];
    }
}

void TClubLineImport::LogAndReject(const QString& reason) {
    LogClub(reason);
    Reject(reason);
}

void TClubLineImport::CompleteAndCheckClubName(TMatch match) {
    if (match == mtFromArchiv) {
        Abk() = ArchivClubDB->FieldByName(Club::Abk).AsString();
        Ort() = ArchivClubDB->FieldByName(Club::Ort).AsString();
    }
    if (match == mtNew && ArchivClubDB && Ort().isEmpty()) {
        LogAndReject("Verein nicht gefunden im Archiv");
    }
    const bool isTaken = LocateClubByOrtAbk(Ort(), Abk(), clubDB_) &&
                         (match != mtExisting || ClubNrOf(clubDB_) != aktClubNr);
    if (isTaken || Ort().isEmpty()) LogAndReject("Verein (Ort/Abk) doppelt/fehlt");
}

// --- Writing. Afterwards the club is clubDB_'s current record ---

void TClubLineImport::WriteClubTexts() {
    for (int i = 0; i < ClubFields.size(); ++i) {
        clubDB_.FieldByName(ClubFields[i]).SetValue(clubTexts_[i]);
    }
}

void TClubLineImport::StoreClub(TMatch match, int lineClubNr) {
    if (match == mtExisting) {
        clubDB_.Locate(Club::ClubNr, aktClubNr);
        const QStringList stored = ClubTextsOf(clubDB_);
        ++ClubCounts.Updates;
        if (stored == clubTexts_) return;
        clubDB_.Edit();
        WriteClubTexts();
        clubDB_.Post();
        const QString former = FormatClubOrtAbk(stored[1], stored[0]);
        const QString name = FormatClubOrtAbk(clubTexts_[1], clubTexts_[0]);
        if (former != name) protokoll_.LogRenaming("Vereine", former, name);
        return LogClub("Verein geaendert");
    }
    if (aktClubNr != lineClubNr) {
        LogClub("Club-Nr. geaendert");
        ++ClubNrFehler;
    }
    if (match == mtFromArchiv) return InsertFromArchiv();
    clubDB_.Append();
    InitClubRec(clubDB_);
    clubDB_.FieldByName(Club::ClubNr).SetValue(aktClubNr);
    WriteClubTexts();
    clubDB_.Post();
    LogClub("Verein neu eingefuegt");
    ++ClubCounts.Inserts;
}

void TClubLineImport::InsertFromArchiv() {
    const bool keepsNr = UsearchivClubNr && ClubNrOf(*ArchivClubDB) == aktClubNr;
    InsertClubFromArchiv(keepsNr, clubDB_, adressDB_, *ArchivClubDB, *ArchivAdressDB);
    if (ClubNrOf(clubDB_) != aktClubNr) {
        clubDB_.Edit();
        clubDB_.FieldByName(Club::ClubNr).SetValue(aktClubNr);
        clubDB_.Post();
    }
    LogClub("Verein aus dem Archiv eingefuegt");
    ++ClubCounts.Inserts;
    ++ClubArchivInserts;
}
