#include "entries/import/XMLImportIOFEntryRelay.h"

#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "imports/ImportLine.h"
#include "platform/files/IniFile.h"

namespace {

constexpr std::size_t MaxMembers = 40;
constexpr int NoteLength = 20; // of a team's free text fields
constexpr int OrtLength = 30;  // of a club's name

int NumberOrMaxLegs(const QString& text) {
    bool isNumber = false;
    const int number = text.toShort(&isNumber);
    return isNumber ? number : MaxLegs;
}

QStringList EmptyFields(int count) {
    return QStringList(count);
}

} // namespace

TXMLImportIOFEntryRelay::TXMLImportIOFEntryRelay(const QString& folder, TChipSystem chipSystem)
    : TXMLImportIOF(folder),
      ChipSystem(chipSystem),
      OlEventsCreator(
          IniFile(AppCfg().GetIniDateiName()).ReadString("olEvents", "Creator", "olEvents")) {
    KeepsLastContact = true; // the last contact is the one for this entry
}

// --- The document ---

void TXMLImportIOFEntryRelay::Clear() {
    TXMLImportIOF::Clear();
    teamCount_ = 0;
}

TXMLImportIOFEntryRelay::TChildReader TXMLImportIOFEntryRelay::BeginListOrAbort(const TTag& root) {
    if (!root.Is("EntryList")) Abort();
    XMLDocType = "EntryList";
    return IsIOFV3 ? &TXMLImportIOFEntryRelay::ReadListChild
                   : &TXMLImportIOFEntryRelay::ReadListChildV2;
}

// --- What both versions read ---

void TXMLImportIOFEntryRelay::BeginMember() {
    if (team_.Members.size() == MaxMembers) team_.Members.pop_back();
    person_ = &team_.Members.emplace_back();
}

TXMLImportIOFEntryRelay::TElement TXMLImportIOFEntryRelay::ReadLegOrder() {
    return {.Content = [this](const QString& order) {
        CurrentMember().Order = order;
        const int leg = StrToIntVal(CurrentMember().Leg, false);
        if (IsInRange(leg, 1, MaxLegs) && order != "1") team_.XtraLegs.insert(leg);
    }};
}

// --- The lines ---

// Several clubs may have an abbreviation such as TV or TuS, so the full name is preferred, unless
// it is too long for the field.
QString TXMLImportIOFEntryRelay::ClubName() const {
    const QString &kurz = club_.ShortName, &name = club_.Name;
    const auto capitals = std::ranges::count_if(kurz, [](QChar c) { return c.isUpper(); });
    const bool isAbk = !kurz.contains(' ') && (capitals > 1 || kurz == kurz.toUpper());
    return isAbk && name.size() <= OrtLength ? FirstNonEmpty(club_.MediaName, name, kurz)
                                             : FirstNonEmpty(club_.MediaName, kurz, name);
}

void TXMLImportIOFEntryRelay::WriteClub() {
    if (IsLegs || std::exchange(isClubWritten_, true)) return;
    CorrectOrisClub();
    QStringList fields{{}, club_.Nr, {}, ClubName(), club_.Nat, {}, club_.Region};
    for (const TXMLAdresse& adresse : club_.Adressen) fields += AdressFieldValues(adresse);
    WriteFields(fields);
}

void TXMLImportIOFEntryRelay::WriteEndOfRecordLine() {
    if (!IsLegs) WriteLine(EndOfRecord);
}

QStringList TXMLImportIOFEntryRelay::TeamFieldValues() const {
    const TTeam& team = team_;
    QString stBez = team.StBez;
    const bool hasName = !club_.Name.isEmpty() && stBez.contains(club_.Name);
    const QString club =
        hasName ? club_.Name : FirstNonEmpty(club_.ShortName, club_.Name, club_.MediaName);
    if (const qsizetype place = stBez.indexOf(club); place >= 0) stBez.remove(place, club.size());

    QStringList fields{{}, team.StartNr, team.EntryIdNr, stBez.trimmed()};
    fields << EmptyFields(9) << club_.Nr << "" << ClubName() << club_.Nat << "" << club_.Region;
    fields << team.KatNr << FirstNonEmpty(team.KatKurz, team.KatLang) << ""
           << QString::number(team.Members.size()) << EmptyFields(3);
    fields << team.CzeNote.left(NoteLength) << team.CzeNote.mid(NoteLength, NoteLength) << "";
    return fields << team.Fee << team.Paid << team.EntryTime;
}

// If a leg has several runners, all of them are extra runners. The file numbers extra runners from
// 1, but the program's import layout from 2.
QStringList TXMLImportIOFEntryRelay::MemberFieldValues(const TMember& member) const {
    const bool isXtra = team_.XtraLegs.contains(NumberOrMaxLegs(member.Leg));
    const QString order =
        isXtra ? QString::number(NumberOrMaxLegs(member.Order) + 1) : member.Order;
    const bool isSI = ChipSystem == TChipSystem::SportIdent;
    const QString& card = IsIOFV3 ? member.Card : isSI ? member.SICard : member.DazeCard;
    const bool isRented = IsOris() && IsTag(card, "Rent");

    QStringList fields{isXtra ? "X" : "0", member.Leg, order};
    fields << member.Family << member.Given << member.Jgg << member.Sex << EmptyFields(4);
    fields << (isRented ? QString() : card) << (isRented ? "X" : "");
    return fields << member.DBIdNr << member.IOFIdNr;
}

void TXMLImportIOFEntryRelay::WriteTeamLines() {
    ++teamCount_;
    if (!IsLegs) {
        QStringList fields = TeamFieldValues();
        for (const TMember& member : team_.Members) fields += MemberFieldValues(member);
        return WriteFields(fields);
    }
    const QStringList team = TeamFieldValues();
    const auto field = [&](int number) { return team.value(number - 1); };
    for (const TMember& member : team_.Members) {
        TXMLAdresse a = member.Adresse;
        a.Nachname = member.Family;
        a.Vorname = member.Given;
        if ((a.Strasse + a.PLZ + a.Ort + a.Tel + a.EMail).isEmpty()) a = {};
        WriteFields(QStringList{{}, team_.StartNr, team_.EntryIdNr} + MemberFieldValues(member) +
                    AdressFieldValues(a) +
                    QStringList{ClubName(), field(TeamFeld::KatNr), field(TeamFeld::KatKurz),
                                field(TeamFeld::StBez), QString::number(teamCount_)});
    }
}
