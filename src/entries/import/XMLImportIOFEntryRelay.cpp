#include "entries/import/XMLImportIOFEntryRelay.h"

#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "imports/ImportLine.h"
#include "platform/IniFile.h"

using TReader = TXMLImportIOFEntryRelay;

namespace {

constexpr std::size_t MaxMembers = 40;
constexpr int NoteLength = 20; // of each of the team's texts

int NumberOr10(const QString& text) {
    bool isNumber = false;
    const int number = text.toShort(&isNumber);
    return isNumber ? number : MaxLegs;
}

QString FirstOf(const QString& a, const QString& b, const QString& c = {}) {
    return !a.isEmpty() ? a : !b.isEmpty() ? b : c;
}

QStringList Empty(int count) {
    return QStringList(count);
}

QStringList AdressFields(const TXMLAdresse& a) {
    return {a.NAchname, a.Vorname, a.Strasse, {}, a.PLZ, a.Ort, a.Tel, a.Mobil, a.Fax, a.EMail};
}

} // namespace

TReader::TXMLImportIOFEntryRelay(const QString& folder, int chipSystem)
    : TXMLImport(folder),
      ChipSystem(chipSystem),
      OlEventsCreator(
          IniFile(AppCfg().GetIniDateiName()).ReadString("olEvents", "Creator", "olEvents")) {}

// --- The document ---

void TReader::Clear() {
    TXMLImport::Clear();
    open_.clear();
    teams_ = 0;
}

void TReader::BeginDocument(const TTag& root) {
    IsIOFV3 = !root.Attributes.empty();
    if (!root.Is("EntryList") || (IsIOFV3 && !root["iofVersion"].contains("3."))) Abort();
    XMLDocType = "EntryList";
    IOFVersion = IsIOFV3 ? 3 : 2;
    Creator = root["creator"];
    open_.push_back({IsIOFV3 ? &TReader::InList : &TReader::InListV2});
}

void TReader::DoStartTag(const QString& name, const XMLAttributes& attributes) {
    const TTag tag{name, attributes};
    if (open_.empty()) return BeginDocument(tag);
    const TChildren children = open_.back().Children;
    if (!children) {
        open_.emplace_back();
    } else if (const TChild child = (this->*children)(tag)) {
        open_.push_back(*child);
    } else if (IsIOFV3) {
        // Only for the list of ignored tags: open_ knows where the element ends.
        ExplicitIgnoreTag(name);
        CheckIgnoreTag(name);
        ExplicitIgnoreEndTag(name);
        open_.emplace_back();
    } else {
        open_.push_back({children}); // its children count as those of the element around it
    }
}

void TReader::DoEmptyTag(const QString& tag, const XMLAttributes& attributes) {
    DoStartTag(tag, attributes);
    DoEndTag(tag);
}

void TReader::DoEndTag(const QString&) {
    if (open_.back().End) open_.back().End();
    open_.pop_back();
}

void TReader::DoContent(const QString& text) {
    if (open_.empty()) return;
    if (const auto content = std::exchange(open_.back().Content, nullptr)) content(text);
}

// --- What both versions read ---

TReader::TElement TReader::Into(QString& field) {
    return {.Content = [&field](const QString& text) { field = text; }};
}

TReader::TElement TReader::FirstInto(QString& field) {
    return field.isEmpty() ? Into(field) : TElement();
}

TReader::TElement TReader::AddedTo(QString& field) {
    return {.Content = [&field](const QString& text) { field = (field + ' ' + text).trimmed(); }};
}

void TReader::SetNation(const TTag& tag) {
    const QString code = tag.Attributes.empty() ? QString() : tag.Attributes.front().second;
    club_.Nat = IsTag(code, "other") ? QString() : code;
}

void TReader::AddMember() {
    if (team_.Members.size() == MaxMembers) team_.Members.pop_back();
    adresse_ = &team_.Members.emplace_back().Adresse;
}

void TReader::SetSex(const TTag& person) {
    const QString sex = person["sex"];
    Member().Sex = sex == "F" || sex == "K" ? "F" : "M";
}

TReader::TElement TReader::BirthYear() {
    return {.Content = [this](const QString& date) {
        const auto end = std::ranges::find_if_not(date, [](QChar c) { return c.isDigit(); });
        Member().Jgg = date.left(end - date.begin());
    }};
}

TReader::TElement TReader::LegOrder() {
    return {.Content = [this](const QString& order) {
        Member().Order = order;
        const int leg = StrToIntVal(Member().Leg, false);
        if (IsInRange(leg, 1, MaxLegs) && order != "1") team_.XtraLegs.insert(leg);
    }};
}

// --- The lines ---

QString TReader::ClubName() const {
    return FirstOf(club_.MediaName, club_.ShortName, club_.Name);
}

void TReader::WriteClub() {
    if (IsLegs || std::exchange(isClubWritten_, true)) return;
    if (IsOris()) {
        // It names the contact person in the address and once more in a role.
        TXMLAdresse& address = club_.Adressen[0];
        TXMLAdresse& person = club_.Adressen[1];
        const auto isNamed = [&](const QString& name) {
            return !name.isEmpty() && address.NAchname.contains(name);
        };
        if (isNamed(person.Vorname) && isNamed(person.NAchname)) {
            address.Vorname = std::exchange(person.Vorname, {});
            address.NAchname = std::exchange(person.NAchname, {});
        }
        club_.Region = club_.CzeAbk;
    }
    QStringList fields{{}, club_.Nr, {}, ClubName(), club_.Nat, {}, club_.Region};
    for (const TXMLAdresse& adresse : club_.Adressen) fields += AdressFields(adresse);
    WriteFields(fields);
}

void TReader::WriteEndOfRecord() {
    if (!IsLegs) WriteLine(EndOfRecord);
}

QStringList TReader::TeamFields() const {
    const TTeam& team = team_;
    QString stBez = team.StBez;
    const QString club =
        IsIOFV3 ? FirstOf(club_.ShortName, club_.Name, club_.MediaName) : ClubName();
    if (const qsizetype place = stBez.indexOf(club); place >= 0) stBez.remove(place, club.size());

    QStringList fields{{}, team.StartNr, team.EntryIdNr, stBez.trimmed()};
    fields << Empty(9) << club_.Nr << "" << ClubName() << club_.Nat << "" << club_.Region;
    fields << team.KatNr << team.KatKurz << "" << QString::number(team.Members.size()) << Empty(3);
    fields << team.CzeNote.left(NoteLength) << team.CzeNote.mid(NoteLength, NoteLength) << "";
    fields << FirstOf(team.Fee, team.Paid);
    fields << (!IsIOFV3 ? "" : QString(team.Paid).replace(',', '.').toDouble() > 0 ? "X" : "0");
    return fields << team.EntryTime;
}

// On a leg with several runners all of them are extra runners, whose numbers begin with 2.
QStringList TReader::MemberFields(const TMember& member) const {
    const bool isXtra = team_.XtraLegs.contains(NumberOr10(member.Leg));
    const QString order = isXtra ? QString::number(NumberOr10(member.Order) + 1) : member.Order;
    const QString& card = IsIOFV3 ? member.Card : ChipSystem == 1 ? member.SICard : member.DazeCard;
    const bool isRented = IsOris() && IsTag(card, "Rent");

    QStringList fields{isXtra ? "X" : "0", member.Leg, order};
    fields << member.Family << member.Given << member.Jgg << member.Sex << Empty(4);
    fields << (isRented ? QString() : card) << (isRented ? "X" : "");
    return fields << member.DBIdNr << member.IOFIdNr;
}

void TReader::WriteTeam() {
    ++teams_;
    if (!IsLegs) {
        QStringList fields = TeamFields();
        for (const TMember& member : team_.Members) fields += MemberFields(member);
        return WriteFields(fields);
    }
    for (const TMember& member : team_.Members) {
        TXMLAdresse a = member.Adresse;
        a.NAchname = member.Family;
        a.Vorname = member.Given;
        if ((a.Strasse + a.PLZ + a.Ort + a.Tel + a.EMail).isEmpty()) a = {};
        WriteFields(QStringList{{}, team_.StartNr, team_.EntryIdNr} + MemberFields(member) +
                    AdressFields(a));
    }
}
