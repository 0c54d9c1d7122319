// Reads entry lists in IOF XML 3.0.
#include "entries/import/TeamImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadListChild(const TTag& tag) {
    if (tag.Is("Event")) return TElement(); // ListEvent.h reads it
    if (!tag.Is("TeamEntry")) return {};
    club_ = {};
    team_ = {};
    isClubWritten_ = false;
    return TElement{.Children = &TXMLImportIOFEntryRelay::ReadTeamEntryChild, .End = [this] {
                        WriteClub();
                        WriteTeamLines();
                        WriteEndOfRecordLine();
                    }};
}

// --- The team ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadTeamEntryChild(const TTag& tag) {
    if (tag.Is("Id")) return TextInto(team_.EntryIdNr);
    if (tag.Is("Name")) return FirstTextInto(team_.StBez);
    if (tag.Is("EntryTime")) return TextInto(team_.EntryTime);
    if (tag.Is("Class")) return TElement{&TXMLImportIOFEntryRelay::ReadClassChild};
    if (tag.Is("AssignedFee")) return TElement{&TXMLImportIOFEntryRelay::ReadAssignedFeeChild};
    if (tag.Is("Extensions") && (IsOris() || IsTag(Creator, OlEventsCreator))) {
        return TElement{&TXMLImportIOFEntryRelay::ReadTeamExtension};
    }
    // Reads only the first club of a team of several clubs.
    if (tag.Is("Organisation")) {
        return club_.IsNamed() ? TElement()
                               : TElement{&TXMLImportIOFEntryRelay::ReadOrganisationChild};
    }
    if (tag.Is("TeamEntryPerson")) {
        BeginMember();
        return TElement{&TXMLImportIOFEntryRelay::ReadTeamEntryPersonChild};
    }
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadClassChild(const TTag& tag) {
    if (tag.Is("Id")) return FirstTextInto(team_.KatNr);
    if (tag.Is("ShortName")) return FirstTextInto(team_.KatKurz);
    if (tag.Is("Name")) return FirstTextInto(team_.KatLang); // often the only name
    return {};
}

// Adds up the amounts, since an entry has one for each item to be paid.
TXMLImportIOFEntryRelay::TElement TXMLImportIOFEntryRelay::AmountAddedTo(QString& sum) {
    return {.Content = [&sum](const QString& amount) {
        sum = sum.isEmpty() ? amount
                            : QString::number(ParseXMLAmount(sum) + ParseXMLAmount(amount), 'f', 2);
    }};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadAssignedFeeChild(const TTag& tag) {
    if (tag.Is("Fee")) return TElement{&TXMLImportIOFEntryRelay::ReadFeeChild};
    if (tag.Is("PaidAmount")) return AmountAddedTo(team_.Paid);
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadFeeChild(const TTag& tag) {
    if (tag.Is("Amount")) return AmountAddedTo(team_.Fee);
    if (tag.Is("Name")) return TElement();
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadTeamExtension(const TTag& tag) {
    if (IsOris()) return tag.Is("Note") ? TextInto(team_.CzeNote) : TElement();
    if (tag.Is("BibNumber")) return TextInto(team_.StartNr);
    return {};
}

// --- Its runners ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadTeamEntryPersonChild(const TTag& tag) {
    if (tag.Is("Leg")) return TextInto(CurrentMember().Leg);
    if (tag.Is("LegOrder")) return ReadLegOrder();
    if (tag.Is("ControlCard")) return TextInto(CurrentMember().Card);
    if (tag.Is("Score")) return TElement();
    if (tag.Is("Person")) return ReadPerson(tag);
    return {};
}
