#include "entries/rules/ClubDetails.h"

#include "data/rules/names/ClubSearch.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "engine/support/errors/ErrorCodes.h"

#include <algorithm>

[[noreturn]] static void ThrowRecordChanged(const TDataSet& table) {
    throw EKarteiEngineError(kartei::KARTEI_KEYORRECDELETED,
                             {.TableName = table.TableName().toStdString()});
}

static void SetTextsOrThrowIfChanged(TDataSet& table, const TFeldTexte& texts) {
    const bool isNeu = table.State() == dsInsert;
    for (const auto& [name, text] : texts) {
        if (!isNeu && !text.IsGeaendert()) continue;
        TField& field = table.FieldByName(name);
        const QString stored = field.AsString().trimmed();
        if (!isNeu && text.ShownText && stored != text.ShownText && stored != text.Text)
            ThrowRecordChanged(table);
        field.SetValue(text.Text);
    }
}

// --- Addresses ---

bool AreTextsEmpty(const TFeldTexte& texts) {
    return std::all_of(texts.begin(), texts.end(),
                       [](const auto& text) { return text.second.Text.trimmed().isEmpty(); });
}

bool AreTextsChanged(const TFeldTexte& texts) {
    return std::any_of(texts.begin(), texts.end(),
                       [](const auto& text) { return text.second.IsGeaendert(); });
}

QVariant SaveAdresse(TTableCursor& adressDB, const QVariant& idNr, const TFeldTexte& texts) {
    if (idNr.isNull()) {
        if (AreTextsEmpty(texts)) return {};
        adressDB.Append();
        SetTextsOrThrowIfChanged(adressDB, texts);
        PostWithNewIdNr(adressDB);
        return adressDB.FieldByName(Adress::IdNr).Value();
    }
    if (!AreTextsChanged(texts)) return idNr;
    if (!adressDB.Locate(Adress::IdNr, idNr)) return SaveAdresse(adressDB, {}, texts);
    adressDB.Edit();
    SetTextsOrThrowIfChanged(adressDB, texts);
    const bool isLeer = std::all_of(texts.begin(), texts.end(), [&](const auto& text) {
        return adressDB.FieldByName(text.first).AsString().trimmed().isEmpty();
    });
    if (!isLeer) {
        adressDB.Post();
        return idNr;
    }
    adressDB.Cancel();
    adressDB.Delete();
    return {};
}

void RenameAdresse(TTableCursor& adressDB, const TDataSet& runner) {
    // These fields have the same names in runners and addresses.
    const QString names = Keys(Adress::Name, Adress::Vorname);
    QStringList former, current, stored;
    for (const TField* field : runner.FieldList(names)) {
        former += field->OldValue().toString();
        current += field->AsString();
    }
    const QVariant link = runner.FieldByName(TeilnSt::AdressIdNr).Value();
    if (former == current || link.isNull() || !adressDB.Locate(Adress::IdNr, link)) return;
    const std::vector<TField*> fields = adressDB.FieldList(names);
    for (const TField* field : fields) stored += field->AsString();
    if (stored == former) adressDB.StoreValues(fields, {current[0], current[1]});
}

std::vector<TField*> AdressLinks(const TDataSet& owner) {
    if (TField* link = owner.FindField(TeilnSt::AdressIdNr)) return {link};
    return owner.FieldList(Keys(Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)));
}

void DeleteWithAdressen(TTableCursor& ownerDB, TTableCursor& adressDB, TKarteiTable& shownOwner) {
    if (!ownerDB.Locate(shownOwner.Fields(0).FieldName(), shownOwner.Fields(0).Value())) return;
    if (ownerDB.RecordHash() != shownOwner.RecordHash()) ThrowRecordChanged(ownerDB);
    const QVariantList adressen = ValuesOf(AdressLinks(ownerDB));
    ownerDB.Delete();
    for (const QVariant& idNr : adressen) {
        if (!idNr.isNull() && adressDB.Locate(Adress::IdNr, idNr)) adressDB.Delete();
    }
}

// --- Clubs ---

void CheckClub(IEingabeCheck& check, const TKarteiTable& clubDB, const TClubDetails& details) {
    const QString ort = details.Club.at(Club::Ort).Text;
    if (details.ClubNr.isNull()) check.SetFehler(Club::ClubNr, "Eingabe fehlt");
    if (ort.isEmpty()) check.SetFehler(Club::Ort, "Eingabe fehlt");
    check.CheckFehler();

    TTableCursor clubs(clubDB);
    const bool isThere = clubs.Locate(Club::ClubNr, details.ClubNr);
    if (details.IsNeu && isThere) check.SetFehler(Club::ClubNr, "Club-Nr. schon vorhanden");
    if (!IsClubUnique(clubs, ort, details.Club.at(Club::Abk).Text, details.IsNeu)) {
        check.SetFehler(Club::Ort, "Verein schon vorhanden");
    }
    check.CheckFehler();
}

void SaveClub(TTableCursor& clubDB, TTableCursor& adressDB, const TClubDetails& details) {
    if (details.IsNeu) {
        clubDB.Append();
        clubDB.TableName() == ArClub::Table ? InitArClubRec(clubDB) : InitClubRec(clubDB);
        clubDB.FieldByName(Club::ClubNr).SetValue(details.ClubNr);
    } else {
        if (!clubDB.Locate(Club::ClubNr, details.ClubNr)) ThrowRecordChanged(clubDB);
        clubDB.Edit();
    }
    SetTextsOrThrowIfChanged(clubDB, details.Club);
    SaveAndLinkAdressen(clubDB, adressDB, details.Adressen);
    clubDB.Post();
}

void SaveAndLinkAdressen(TDataSet& clubDB, TTableCursor& adressDB,
                         const std::array<TFeldTexte, 3>& adressen) {
    for (int k = 0; k < 3; ++k) {
        TField& link = clubDB.FieldByName(Club::AdressIdNr(k + 1));
        const QVariant idNr =
            SaveAdresse(adressDB, link.Value(), adressen[static_cast<std::size_t>(k)]);
        if (idNr != link.Value()) link.SetValue(idNr);
    }
}

// --- Class types ---

QVariant SaveKatTyp(TTableCursor& katTypDB, const QVariant& idNr, const QString& name) {
    const bool isNeu = idNr.isNull();
    if (!isNeu && !katTypDB.Locate(KatTyp::IdNr, idNr)) return idNr; // another PC has deleted it
    if (isNeu) {
        katTypDB.Append();
        InitKatTypRec(katTypDB);
    } else {
        katTypDB.Edit();
    }
    katTypDB.FieldByName(KatTyp::Name).SetValue(name);
    if (isNeu) {
        PostWithNewIdNr(katTypDB);
    } else {
        katTypDB.Post();
    }
    return katTypDB.FieldByName(KatTyp::IdNr).Value();
}
