#include "entries/import/ClubLineImport.h"

#include "data/rules/ArchivClub.h"
#include "data/rules/ClubSearch.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/TableChanges.h"
#include "data/rules/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

namespace {

constexpr int FirstText = 3;
constexpr int FirstAdresse = 8;

const QStringList ClubFields{Club::Abk, Club::Ort, Club::Nat, Club::ClubOrt, Club::Region};
const QStringList AdressFields{Adress::Name, Adress::Vorname, Adress::Strasse, Adress::Zus,
                               Adress::PLZ,  Adress::Ort,     Adress::Tel,     Adress::Mobil,
                               Adress::Fax,  Adress::EMail};

int ClubNrOf(const TDataSet& clubDB) {
    return clubDB.FieldByName(Club::ClubNr).AsInteger();
}

QStringList TextsOf(const TDataSet& table, const QStringList& fields = ClubFields) {
    QStringList texts;
    for (const QString& field : fields) texts += table.FieldByName(field).AsString();
    return texts;
}

std::vector<TField*> StoredFields(TDataSet& table) {
    std::vector<TField*> fields;
    for (int i = 0; i < table.FieldCount(); ++i) {
        if (table.Fields(i).FieldKind() == fkData) fields.push_back(&table.Fields(i));
    }
    return fields;
}

QString NameKey(const QString& ort, const QString& abk) {
    return FormatClubAbkOrt(ort, abk).toCaseFolded();
}

QVariantList AdressIdNrs(TDataSet& table, const QStringList& fields) {
    QVariantList idNrs;
    for (TRecordReader record(table, fields); record.Next();) {
        for (int i = 0; i < fields.size(); ++i) {
            if (record.Value(i).toInt() > 0) idNrs += record.Value(i);
        }
    }
    return idNrs;
}

} // namespace

// --- Addresses ---

bool StoreAdressFields(TKarteiTable& adressDB, const QVariant& idNr, const QStringList& fields) {
    const bool isNew = idNr.toInt() <= 0 || !adressDB.Locate(Adress::IdNr, idNr);
    if (isNew) {
        adressDB.Append();
        InitAdressRec(adressDB);
    } else {
        adressDB.Edit();
    }
    for (int i = 0; i < AdressFields.size(); ++i) {
        adressDB.FieldByName(AdressFields[i]).SetValue(fields.value(i));
    }
    if (isNew) {
        PostNumbered(adressDB);
    } else {
        adressDB.Post();
    }
    return isNew;
}

void ImportAdresse(const TImportLine& line, int first, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll) {
    const QStringList fields = line.Texts(first, AdressFieldCount);
    if (fields.join(QString()).isEmpty()) return;
    TDataSet& owner = link.DataSet();
    const QString failure = TryImport("Adresse wurde nicht importiert", [&] {
        if (!StoreAdressFields(adressDB, link.Value(), fields)) {
            ++counts.Updates;
            return;
        }
        owner.Edit();
        link.SetValue(adressDB.FieldByName(Adress::IdNr).Value());
        owner.Post();
        ++counts.Inserts;
    });
    if (failure.isEmpty()) return;
    adressDB.Cancel();
    owner.Cancel();
    ++counts.Fehler;
    protokoll.WriteErrorLine(line.Raw(), failure);
}

QVariantList ClubAdressIdNrs(TDataSet& clubDB) {
    return AdressIdNrs(clubDB, {Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)});
}

QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB) {
    return AdressIdNrs(teilnStDB, {TeilnSt::AdressIdNr});
}

// --- A line ---

bool TClubLineImport::ImportClubFromFields(int clubNr, const QStringList& texts) {
    QString line = ';' + (clubNr < 0 ? QString() : QString::number(clubNr)) + ';';
    for (QString text : texts) line += '"' + text.replace('"', "\"\"") + "\";";
    return ImportClubLine(TImportLine(line), clubNr <= 0);
}

bool TClubLineImport::ImportClubLine(const TImportLine& line, bool onlyGiven) {
    const int lineClubNr = aktClubNr = line.Int(NrField);
    for (int i = 0; i < ClubFields.size(); ++i) {
        texts_[i] = AsStored(clubDB_.FieldByName(ClubFields[i]), line.Text(FirstText + i));
    }
    if (aktClubNr <= 0 && !HasName()) {
        aktClubNr = -1;
        return true;
    }

    TMatch match = mtNew;
    const QString refusal =
        "+++ " + MLText("Nicht importiert") + ' ' + MLText("Vereinsangaben unvollstaendig");
    const QString failure = TryImport(refusal, [&] {
        match = aktClubNr > 0 ? MatchByNumber() : MatchByName();
        Check(match);
        if (match == mtExisting && onlyGiven) KeepTexts(lineClubNr <= 0);
        Write(match, lineClubNr);
    });
    if (!failure.isEmpty()) {
        clubDB_.Cancel();
        ++Clubs.Fehler;
        protokoll_.WriteErrorLine(line.Raw(), refusal);
        return false;
    }
    if (match == mtFromArchiv) return true;
    for (int number = 1; number <= AdressenPerClub; ++number) {
        ImportAdresse(line, FirstAdresse + (number - 1) * AdressFieldCount,
                      clubDB_.FieldByName(Club::AdressIdNr(number)), adressDB_, Adressen,
                      protokoll_);
    }
    return true;
}

QString TClubLineImport::ClubProtokollText() const {
    return (aktClubNr < 0 ? "$$" : QString::number(aktClubNr)) + ' ' +
           FormatClubOrtAbk(texts_[1], texts_[0]);
}

// --- Which club it is. The archive's table stands on the one to take from there ---

TClubLineImport::TMatch TClubLineImport::MatchByNumber() {
    const bool isInArchiv =
        ArchivClubDB && (HasName() ? LocateClubByOrtAbk(Ort(), Abk(), *ArchivClubDB)
                                   : ArchivClubDB->Locate(Club::ClubNr, aktClubNr));
    if (isInArchiv && UsearchivClubNr) aktClubNr = ClubNrOf(*ArchivClubDB);
    if (!clubDB_.Locate(Club::ClubNr, aktClubNr)) return isInArchiv ? mtFromArchiv : mtNew;
    if (!HasName()) texts_ = TextsOf(clubDB_);
    return mtExisting;
}

TClubLineImport::TMatch TClubLineImport::MatchByName() {
    if (Ort() == MLText("Vakant")) CheckVakantClub(clubDB_); // a new competition lacks it
    if (LocateClubByOrtAbk(Ort(), Abk(), clubDB_)) {
        aktClubNr = ClubNrOf(clubDB_);
        return mtExisting;
    }
    const bool isInArchiv = ArchivClubDB && LocateClubByOrtAbk(Ort(), Abk(), *ArchivClubDB);
    if (ArchivClubDB && UsearchivClubNr) {
        aktClubNr = isInArchiv ? ClubNrOf(*ArchivClubDB) : NextClubNr(FirstOwnClubNr);
    } else {
        aktClubNr = NextClubNr(1);
    }
    return isInArchiv ? mtFromArchiv : mtNew;
}

void TClubLineImport::RememberClubsOf(TDataSet& teilnDB) {
    for (TRecordReader team(teilnDB, QStringList{Teiln::ClubNr}); team.Next();) {
        held_.insert(team.Value(0).toInt());
    }
    const std::vector<TField*> fields = StoredFields(clubDB_);
    for (clubDB_.First(); !clubDB_.Eof(); clubDB_.Next()) {
        const int clubNr = ClubNrOf(clubDB_);
        if (!held_.contains(clubNr)) continue;
        const QStringList texts = TextsOf(clubDB_);
        formerNrs_[NameKey(texts[1], texts[0])] = clubNr;
        TFormerClub& former = formerClubs_[clubNr];
        former = {texts, ValuesOf(fields), {}};
        for (int number = 1; number <= AdressenPerClub; ++number) {
            const QVariant idNr = clubDB_.FieldByName(Club::AdressIdNr(number)).Value();
            if (idNr.toInt() <= 0 || !adressDB_.Locate(Adress::IdNr, idNr)) continue;
            former.Adressen[number - 1] = TextsOf(adressDB_, AdressFields);
        }
    }
}

void TClubLineImport::BringBackClubs(TDataSet& teilnDB) {
    const std::vector<TField*> fields = StoredFields(clubDB_);
    for (teilnDB.First(); !teilnDB.Eof(); teilnDB.Next()) {
        const int clubNr = teilnDB.FieldByName(Teiln::ClubNr).AsInteger();
        const auto former = formerClubs_.constFind(clubNr);
        if (former == formerClubs_.cend() || clubDB_.Locate(Club::ClubNr, clubNr)) continue;
        texts_ = former->Texts;
        if (LocateClubByOrtAbk(Ort(), Abk(), clubDB_)) {
            teilnDB.Edit();
            teilnDB.FieldByName(Teiln::ClubNr).SetValue(ClubNrOf(clubDB_));
            teilnDB.Post();
        } else {
            clubDB_.Append();
            for (size_t i = 0; i < fields.size(); ++i) fields[i]->SetValue(former->Values.at(i));
            for (int number = 1; number <= AdressenPerClub; ++number) {
                const QStringList& adresse = former->Adressen[number - 1];
                if (!adresse.isEmpty()) StoreAdressFields(adressDB_, {}, adresse);
                clubDB_.FieldByName(Club::AdressIdNr(number))
                    .SetValue(adresse.isEmpty() ? QVariant()
                                                : adressDB_.FieldByName(Adress::IdNr).Value());
            }
            clubDB_.Post();
        }
    }
}

int TClubLineImport::NextClubNr(int least) {
    const auto isFree = [this](int clubNr) {
        return !reserved_.contains(clubNr) && !clubDB_.Locate(Club::ClubNr, clubNr);
    };
    const int former = formerNrs_.value(NameKey(Ort(), Abk()));
    if (former >= least && isFree(former)) return former;
    int clubNr = std::max(GetNextClubNr(clubDB_), least);
    while (held_.contains(clubNr) || !isFree(clubNr)) ++clubNr;
    return clubNr;
}

void TClubLineImport::Refuse(const QString& reason) {
    Tell(reason);
    Reject(reason);
}

void TClubLineImport::Check(TMatch match) {
    if (match == mtFromArchiv) {
        Abk() = ArchivClubDB->FieldByName(Club::Abk).AsString();
        Ort() = ArchivClubDB->FieldByName(Club::Ort).AsString();
    }
    if (match == mtNew && ArchivClubDB && Ort().isEmpty()) {
        Refuse("Verein nicht gefunden im Archiv");
    }
    const bool isTaken = LocateClubByOrtAbk(Ort(), Abk(), clubDB_) &&
                         (match != mtExisting || ClubNrOf(clubDB_) != aktClubNr);
    if (isTaken || Ort().isEmpty() || (aktClubNr != VakantClubNr && Ort() == MLText("Vakant"))) {
        Refuse("Verein (Ort/Abk) doppelt/fehlt");
    }
}

// The whole name may stand in Ort: "OLG Altdorf" is Altdorf with the abbreviation OLG.
void TClubLineImport::KeepTexts(bool isByName) {
    if (!clubDB_.Locate(Club::ClubNr, aktClubNr)) return;
    const QStringList stored = TextsOf(clubDB_);
    const bool isWholeName = Abk().isEmpty() && !stored[0].isEmpty();
    if (isWholeName && (isByName || Ort() == FormatClubAbkOrt(stored[1], stored[0]))) {
        Abk() = stored[0];
        Ort() = stored[1];
    }
    for (int i = 2; i < texts_.size(); ++i) {
        if (texts_[i].isEmpty()) texts_[i] = stored[i];
    }
}

// --- Writing. The table stands on the club afterwards ---

void TClubLineImport::SetTexts() {
    for (int i = 0; i < ClubFields.size(); ++i) {
        clubDB_.FieldByName(ClubFields[i]).SetValue(texts_[i]);
    }
}

void TClubLineImport::Write(TMatch match, int lineClubNr) {
    const bool isNew = match != mtExisting;
    if (!isNew && (!clubDB_.Locate(Club::ClubNr, aktClubNr) || TextsOf(clubDB_) == texts_)) {
        ++Clubs.Updates;
        return;
    }
    if (isNew && aktClubNr != lineClubNr) {
        Tell("Club-Nr. geaendert");
        ++ClubNrFehler;
    }
    if (Abk().startsWith("IMP")) Tell("Bezeichnung/Ort geaendert");
    if (match == mtFromArchiv) return WriteFromArchiv();

    if (isNew) {
        clubDB_.Append();
        InitClubRec(clubDB_);
        clubDB_.FieldByName(Club::ClubNr).SetValue(aktClubNr);
    } else {
        clubDB_.Edit();
    }
    SetTexts();
    clubDB_.Post();
    Tell(isNew ? "Verein neu eingefuegt" : "Verein geaendert");
    ++(isNew ? Clubs.Inserts : Clubs.Updates);
}

void TClubLineImport::WriteFromArchiv() {
    InsertClubFromArchiv(UsearchivClubNr, clubDB_, adressDB_, *ArchivClubDB, *ArchivAdressDB);
    if (ClubNrOf(clubDB_) != aktClubNr) {
        clubDB_.Edit();
        clubDB_.FieldByName(Club::ClubNr).SetValue(aktClubNr);
        clubDB_.Post();
    }
    Tell("Verein aus dem Archiv eingefuegt");
    ++Clubs.Inserts;
    ++ClubArchivInserts;
}
