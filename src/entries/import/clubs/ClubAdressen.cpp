#include "entries/import/clubs/ClubAdressen.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "imports/StatedFields.h"
#include "tables/dataset/RecordReader.h"

namespace {

constexpr std::array<const char*, AdressFieldCount> AdressFields{
    Adress::Name, Adress::Vorname, Adress::Strasse, Adress::Zus, Adress::PLZ,
    Adress::Ort,  Adress::Tel,     Adress::Mobil,   Adress::Fax, Adress::EMail};

QVariantList AllAdressIdNrs(TDataSet& table, const QStringList& fields) {
    QVariantList idNrs;
    for (TRecordReader record(table, fields); record.Next();) {
        for (int i = 0; i < fields.size(); ++i) {
            if (record.Value(i).toInt() > 0) idNrs += record.Value(i);
        }
    }
    return idNrs;
}

bool IsAdresseEmpty(const TImportLine& line, int first) {
    return line.Texts(first, AdressFieldCount).join(QString()).isEmpty();
}

// Returns the key for comparing persons. Empty if the address names nobody.
QString FullNameKeyOf(TKarteiTable& adressDB) {
    return RunnerKey(adressDB.FieldByName(Adress::Name).AsString(),
                     adressDB.FieldByName(Adress::Vorname).AsString());
}

QString FullNameKeyOf(TKarteiTable& adressDB, const TImportLine& line, int nameField) {
    return RunnerKey(AsStored(adressDB.FieldByName(Adress::Name), line.Text(nameField)),
                     AsStored(adressDB.FieldByName(Adress::Vorname), line.Text(nameField + 1)));
}

void InsertOrUpdateAdresse(TKarteiTable& adressDB, bool isNew, const TImportLine& line, int first) {
    if (isNew) {
        adressDB.Append();
        InitAdressRec(adressDB);
    } else {
        adressDB.Edit();
    }
    // XML files may have the whole name in the field of the surname. If the stored name is the
    // same, keeps its two parts.
    const bool isWholeName = !isNew && !line.OverwritesField(first + 1) &&
                             !adressDB.FieldByName(Adress::Vorname).AsString().isEmpty() &&
                             FullNameKeyOf(adressDB) == FullNameKeyOf(adressDB, line, first);
    const TStatedFields stated(adressDB, line);
    for (int i = isWholeName ? 2 : 0; i < AdressFieldCount; ++i) {
        stated.WriteText(AdressFields[i], first + i);
    }
    if (isNew) {
        PostWithNewIdNr(adressDB);
    } else {
        adressDB.Post();
    }
}

} // namespace

void ImportAdresse(const TImportLine& line, int firstField, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll) {
    if (IsAdresseEmpty(line, firstField)) return;
    TDataSet& owner = link.DataSet();
    const QString failure = CatchRejection("Adresse wurde nicht importiert", [&] {
        const bool isNew =
            link.Value().toInt() <= 0 || !adressDB.Locate(Adress::IdNr, link.Value());
        InsertOrUpdateAdresse(adressDB, isNew, line, firstField);
        if (!isNew) {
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

// --- Clubs ---

namespace {

// Chooses which of a club's three addresses is replaced by an address from another program's list.
// AssignSlot() returns 0 if all three belong to other persons.
class TAdressSlots {
public:
    TAdressSlots(TDataSet& clubDB, TKarteiTable& adressDB) {
        for (int place = 1; place <= AdressenPerClub; ++place) {
            const QVariant idNr = clubDB.FieldByName(Club::AdressIdNr(place)).Value();
            if (idNr.toInt() <= 0 || !adressDB.Locate(Adress::IdNr, idNr)) continue;
            persons_[place] = FullNameKeyOf(adressDB);
        }
    }

    int AssignSlot(const QString& person, int usual) {
        int place = person.isEmpty() ? usual : 0;
        for (const auto& [knownPlace, name] : persons_) {
            if (!person.isEmpty() && name == person) place = knownPlace;
        }
        if (place == 0 && IsSlotFree(usual)) place = usual;
        for (int free = 1; place == 0 && free <= AdressenPerClub; ++free) {
            if (!persons_.contains(free)) place = free;
        }
        if (place > 0 && !person.isEmpty()) persons_[place] = person;
        return place;
    }

private:
    bool IsSlotFree(int place) const {
        const auto found = persons_.find(place);
        return found == persons_.end() || found->second.isEmpty();
    }

    std::map<int, QString> persons_; // by position: the key of the person
};

} // namespace

void ImportClubAdressen(const TImportLine& line, int firstField, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts,
                        IImportProtokoll& protokoll) {
    TAdressSlots places(clubDB, adressDB);
    for (int number = 1; number <= AdressenPerClub; ++number) {
        const int field = firstField + (number - 1) * AdressFieldCount;
        if (IsAdresseEmpty(line, field)) continue;
        const int place = line.IsFromOwnExport()
                              ? number
                              : places.AssignSlot(FullNameKeyOf(adressDB, line, field), number);
        if (place == 0) {
            ++counts.Fehler;
            protokoll.WriteErrorLine(line.Raw(), "Adresse wurde nicht importiert");
            continue;
        }
        ImportAdresse(line, field, clubDB.FieldByName(Club::AdressIdNr(place)), adressDB, counts,
                      protokoll);
    }
}

// --- All of them ---

QVariantList ClubAdressIdNrs(TDataSet& clubDB) {
    return AllAdressIdNrs(clubDB, {Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)});
}

QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB) {
    return AllAdressIdNrs(teilnStDB, {TeilnSt::AdressIdNr});
}
