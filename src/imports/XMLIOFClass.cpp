#include "imports/XMLIOFClass.h"

#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"

using TReader = TXMLImportIOFClass;

static constexpr int MaxEtappen = 6;

TReader::TXMLImportIOFClass(const QString& folder)
    : TXMLImportIOF(folder),
      NotesCreator(IniFile(AppCfg().GetIniDateiName()).ReadString("Import", "ClassNotesCreator")) {}

// --- The document ---

// Here the two versions have different roots.
bool TReader::IsVersion3(const TTag& root) const {
    if (root.Is("ClassData")) return false;
    return root["iofVersion"].isEmpty() || TXMLImportIOF::IsVersion3(root);
}

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("ClassList") && !root.Is("ClassData")) Abort();
    XMLDocType = "ClassList";
    return IsIOFV3 ? &TReader::InList : &TReader::InListV2;
}

TReader::TElement TReader::BeginClass(const TTag& tag, TChildren children) {
    kat_ = {};
    kat_.Geschlecht = tag["sex"] == "B" ? "B" : Sex(tag); // both
    kat_.AlterVon = tag[IsIOFV3 ? "minAge" : "lowAge"];
    kat_.AlterBis = tag[IsIOFV3 ? "maxAge" : "highAge"];
    const QString results = tag[IsIOFV3 ? "resultListMode" : "timePresentation"];
    if (!results.isEmpty()) {
        kat_.KatDoResult = IsTag(results, IsIOFV3 ? "Default" : "Y") ? "X" : "0";
    }
    if (IsIOFV3) {
        kat_.KatAnzTeiln = tag["maxNumberOfCompetitors"];
    } else {
        kat_.AnzL = tag["numberInTeam"];
    }
    return {.Children = children, .End = [this] { IsRelay ? WriteRelayLine() : WritePlainLine(); }};
}

// --- IOF XML 3.0 ---

TReader::TChild TReader::InList(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TReader::InClass);
    return {};
}

TReader::TChild TReader::InClass(const TTag& tag) {
    if (tag.Is("Id")) return FirstInto(kat_.KatNr);
    if (tag.Is("Name")) return FirstInto(kat_.KatLang);
    if (tag.Is("ShortName")) return FirstInto(kat_.KatKurz);
    if (tag.Is("ClassType")) return TElement{&TReader::InClassType};
    if (tag.Is("Leg")) return Leg(tag);
    if (tag.Is("RaceClass")) return RaceClass(tag);
    if (tag.Is("Fee")) return Fee(tag, IsRelay);
    if (tag.Is("TeamFee")) return Fee(tag, false);
    return {};
}

TReader::TChild TReader::InClassType(const TTag& tag) {
    if (tag.Is("Id")) return TElement();
    if (tag.Is("Name")) return Into(kat_.KatTypName);
    return {};
}

TReader::TElement TReader::Leg(const TTag& tag) {
    const QString most = tag["maxNumberOfCompetitors"];
    kat_.Xtra += most.isEmpty() || most == "1" ? "0" : "X";
    return {&TReader::InLeg};
}

TReader::TChild TReader::InLeg(const TTag& tag) {
    if (tag.Is("Name")) return TElement();
    return {};
}

TReader::TElement TReader::RaceClass(const TTag& tag) {
    const int race = StrToIntVal(tag["raceNumber"], false);
    kat_.aktEtappe = IsInRange(race, 1, MaxEtappen) ? race : 1;
    if (kat_.aktEtappe == 1) {
        kat_.KatAnzTeiln = FirstOf(tag["maxNumberOfCompetitors"], kat_.KatAnzTeiln);
    }
    return {&TReader::InRaceClass};
}

TReader::TChild TReader::InRaceClass(const TTag& tag) {
    if (tag.Is("Fee")) return Fee(tag, true);
    return {};
}

TReader::TElement TReader::Fee(const TTag& tag, bool isRaceStg) {
    kat_.IsRaceStg = isRaceStg;
    kat_.aktStartgeldTyp = FirstOf(tag["type"], kat_.aktStartgeldTyp);
    return {&TReader::InFee};
}

TReader::TChild TReader::InFee(const TTag& tag) {
    if (!tag.Is("Amount")) return {};
    return TElement{.Content = [this](const QString& amount) { TakeAmount(amount); }};
}

void TReader::TakeAmount(const QString& amount) {
    const QString& typ = kat_.aktStartgeldTyp;
    if (kat_.IsRaceStg) {
        if (!typ.isEmpty() && !IsTag(typ, "Normal")) return;
        kat_.Startgeld3 = FirstOf(kat_.Startgeld3, amount);
        // Eventor gives the fees of a class as those of its first race.
        if (!IsTag(Creator, "Eventor") || kat_.aktEtappe != 1) return;
    }
    QString& fee =
        kat_.Startgeld.isEmpty() && !IsTag(typ, "Late") ? kat_.Startgeld : kat_.Startgeld2;
    fee = FirstOf(fee, amount);
}

// --- IOF XML 2.0.3. Other elements have ids and names too, so none is looked through ---

TReader::TChild TReader::InListV2(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TReader::InClassV2);
    return tag.Is("IOFVersion") || tag.Is("ClassType") ? TElement() : Ignore(tag);
}

TReader::TChild TReader::InClassV2(const TTag& tag) {
    if (tag.Is("ClassId")) return Into(kat_.KatNr);
    if (tag.Is("Name")) return Into(kat_.KatLang);
    if (tag.Is("ClassShortName")) return Into(kat_.KatKurz);
    if (tag.Is("EntryFee")) return TElement{&TReader::InEntryFee};
    return tag.Is("ClassTypeId") ? TElement() : Ignore(tag);
}

TReader::TChild TReader::InEntryFee(const TTag& tag) {
    if (tag.Is("Amount")) return Into(kat_.Startgeld.isEmpty() ? kat_.Startgeld : kat_.Startgeld2);
    return Ignore(tag);
}

// --- The lines ---

void TReader::WriteRelayLine() {
    const bool hasLegs = !kat_.Xtra.isEmpty();
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz, kat_.KatLang};
    fields += hasLegs ? QString::number(kat_.Xtra.size()) : kat_.AnzL;
    for (int i = 0; i < MaxLegs; ++i) fields += kat_.Xtra.value(i, hasLegs ? "0" : "");
    const int fees = static_cast<int>(fields.size());
    fields << kat_.Startgeld << kat_.Startgeld3 << kat_.Startgeld2 << kat_.KatTypName << "";
    WriteFields(fields << "", {fees, fees + 1, fees + 2});
}

void TReader::WritePlainLine() {
    const bool hasNotes = !NotesCreator.isEmpty() && IsTag(Creator, NotesCreator);
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz};
    fields += hasNotes ? kat_.KatLang.section('(', 0, 0).trimmed() : kat_.KatLang;
    const int fee = static_cast<int>(fields.size());
    fields << FirstOf(kat_.Startgeld, kat_.Startgeld3) << kat_.KatDoResult;
    fields << kat_.Geschlecht << kat_.AlterVon << kat_.AlterBis << kat_.Startgeld2;
    fields << kat_.KatTypName << "" << kat_.KatAnzTeiln;
    WriteFields(fields << "", {fee});
}
