#include "imports/NumberedRecords.h"

#include "data/rules/names/ArchivClub.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"
#include "imports/StatedFields.h"
#include "tables/dataset/RecordReader.h"

#include <set>

QString PlaceholderName(int nr) {
    return "IMP" + QString::number(nr);
}

// --- Those that a line names ---

static void AppendClub(TKarteiTable& clubDB, TInitRecord initClub, const TImportLine& line,
                       int firstField, int clubNr) {
    enum { fAbk = 1, fOrt, fNat, fClubOrt, fRegion };
    clubDB.Append();
    initClub(clubDB);
    const TStatedFields stated(clubDB, line);
    stated.WriteText(Club::Abk, firstField + fAbk);
    stated.WriteText(Club::Ort, firstField + fOrt);
    stated.WriteText(Club::Nat, firstField + fNat);
    stated.WriteText(Club::ClubOrt, firstField + fClubOrt);
    stated.WriteText(Club::Region, firstField + fRegion);
    clubDB.FieldByName(Club::ClubNr).SetValue(clubNr);
    TField& ort = clubDB.FieldByName(Club::Ort);
    if (ort.AsString().isEmpty()) ort.SetValue(clubDB.FieldByName(Club::Abk).Value());
    if (ort.AsString().isEmpty()) ort.SetValue(PlaceholderName(clubNr));
    if (clubNr == VakantClubNr) ort.SetValue(MLText("Vakant")); // in this PC's language
    clubDB.Post();
}

std::optional<int> FindOrAppendClubOrReject(TKarteiTable& clubDB, TInitRecord initClub,
                                            const TImportLine& line, int firstField,
                                            TImportCounts& counts, IImportProtokoll& protokoll) {
    const int wanted = line.Int(firstField);
    const QString abk = line.Text(firstField + 1), ort = line.Text(firstField + 2);
    if (wanted < 0 && abk.isEmpty() && ort.isEmpty()) return {};
    const bool isVakant = IsVakantName(ort);
    if (isVakant && clubDB.Locate(Club::ClubNr, VakantClubNr)) {
        ++counts.Updates;
        return VakantClubNr;
    }
    if (const std::optional<int> found = LocateNamedClub(clubDB, wanted, abk, ort)) {
        ++counts.Updates;
        return found;
    }
    int clubNr = isVakant ? VakantClubNr : UnusedClubNr(clubDB, wanted);
    // If the wanted number is taken, chooses a number far above all others, since the next free
    // ones may belong to later clubs in the file.
    if (wanted > 0 && clubNr > 0 && clubNr != wanted) {
        clubNr = UnusedClubNr(clubDB, std::max(clubNr, FirstClubNrBeyondArchiv));
    }
    const QString failure = CatchRejection(
        "Verein unbekannt", [&] { AppendClub(clubDB, initClub, line, firstField, clubNr); });
    if (!failure.isEmpty()) {
        clubDB.Cancel();
        ++counts.Fehler;
        Reject(failure);
    }
    ++counts.Inserts;
    if (abk.isEmpty() && ort.isEmpty()) {
        protokoll.LogChange("Vereine", "Bezeichnung geaendert",
                            QString::number(clubNr) + ' ' + PlaceholderName(clubNr));
    }
    if (wanted >= 0 && clubNr != wanted) {
        protokoll.WriteErrorLine(QString::number(clubNr) + ' ' + FormatClubOrtAbk(ort, abk),
                                 "Club-Nr. geaendert");
    }
    return clubNr;
}

int FindOrAppendKatOrReject(TKarteiTable& katDB, int katNr, const QString& katKurz,
                            const QString& katLang, TImportCounts& counts,
                            const std::function<void(int katNr, const QString& katKurz)>& append) {
    if (const std::optional<int> found = LocateNamedKat(katDB, katNr, katKurz, katLang)) {
        ++counts.Updates;
        return *found;
    }
    const int neuNr = UnusedKatNr(katDB, katNr);
    const QString failure = CatchRejection("Kategorie unbekannt", [&] {
        const bool isUsable = !AsStored(katDB.FieldByName(Kat::KatKurz), katKurz).isEmpty() &&
                              !LocateKatByKurz(katDB, katKurz);
        append(neuNr, isUsable ? katKurz : PlaceholderName(neuNr));
    });
    if (!failure.isEmpty()) {
        katDB.Cancel();
        ++counts.Fehler;
        Reject(failure);
    }
    ++counts.Inserts;
    return neuNr;
}

// --- Their members ---

void MoveMembersToNumber(TKarteiTable& members, int from, int to) {
    while (from != to && members.FindKey({from})) {
        members.Edit();
        members.IndexFields(0).SetValue(to);
        members.Post();
    }
}

QStringList NumbersWithoutRecord(TDataSet& members, TDataSet& table, int minimum) {
    const QString field = table.Fields(0).FieldName();
    std::set<int> numbers;
    for (TRecordReader member(members, QStringList{field}); member.Next();) {
        const QVariant number = member.Value(0);
        if (!number.isNull() && number.toInt() >= minimum) numbers.insert(number.toInt());
    }
    QStringList missing;
    for (const int number : numbers) {
        if (!table.Locate(field, number)) missing += QString::number(number);
    }
    return missing;
}
