// Reads an IOF XML entry list of relay teams, 3.0 or 2.0.3, into lines of the program's layouts.
//
// Each record is a club line (ClubLineImport.h), its team lines (TeamImport.h) and EndOfRecord.
// With IsLegs there is only a line of the layout "QV0018_V12" for each runner. Entries of single
// runners are passed over.
#pragma once

#include "framework/basics/XMLAllg.h"

#include <array>
#include <functional>
#include <optional>
#include <set>

class TXMLImportIOFEntryRelay : public TXMLImport {
public:
    TXMLImportIOFEntryRelay(const QString& folder, int chipSystem);

    const int ChipSystem; // 1 SportIdent, 0 Daze: which of the cards in a 2.0.3 list counts
    bool IsLegs = false;
    // What the lists of olEvents name as their creator; "Creator" in the section "olEvents" of the
    // main settings file.
    QString OlEventsCreator;

    void Clear() override;
    void DoStartTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEndTag(const QString& tag) override;
    void DoContent(const QString& text) override;
    bool FoundData() const override { return teams_ > 0 && TXMLImport::FoundData(); }

private:
    struct TClub {
        QString Nr, Name, ShortName, MediaName, Nat, Region, CzeAbk;
        int AdrNr = 0; // of the address that is being filled, from 1
        std::array<TXMLAdresse, 3> Adressen;
    };
    struct TMember {
        QString Leg, Order, Family, Given, Sex, Jgg, DBIdNr, IOFIdNr;
        QString Card, DazeCard, SICard;
        TXMLAdresse Adresse;
    };
    struct TTeam {
        bool IsTeam = false; // and no single runner's entry
        QString EntryIdNr, EntryTime, KatNr, KatKurz, StartNr, StBez, Fee, Paid, CzeNote;
        std::vector<TMember> Members;
        std::set<int> XtraLegs; // with several runners
    };

    // What the reader does inside one element.
    struct TTag {
        const QString& Name;
        const XMLAttributes& Attributes;
        bool Is(const char* name) const { return IsTag(Name, name); }
        QString operator[](const char* attribute) const {
            return XMLAttrValue(Attributes, attribute);
        }
    };
    struct TElement;
    using TChild = std::optional<TElement>; // none: a child that the element doesn't know
    using TChildren = TChild (TXMLImportIOFEntryRelay::*)(const TTag& tag);
    struct TElement {
        TChildren Children = nullptr; // null: all of them are passed over without a word
        std::function<void(const QString& text)> Content = {};
        std::function<void()> End = {};
    };
    static TElement Into(QString& field);
    static TElement FirstInto(QString& field); // while it is empty
    static TElement AddedTo(QString& field);   // behind a blank

    void BeginDocument(const TTag& root);
    bool IsOris() const { return IsTag(Creator, "ORIS"); }
    void SetNation(const TTag& tag);
    void AddMember();
    TMember& Member() { return team_.Members.back(); }
    void SetSex(const TTag& person);
    TElement BirthYear();
    TElement LegOrder();

    // IOF XML 3.0: XMLImportIOFEntryRelayV3.cpp
    TChild InList(const TTag& tag);
    TChild InTeamEntry(const TTag& tag);
    TChild InClass(const TTag& tag);
    TChild InAssignedFee(const TTag& tag);
    TChild InFee(const TTag& tag);
    TChild InTeamExtensions(const TTag& tag);
    TChild InOrganisation(const TTag& tag);
    TChild InOrganisationExtensions(const TTag& tag);
    TChild InRole(const TTag& tag);
    TChild InRolePerson(const TTag& tag);
    TChild InRoleName(const TTag& tag);
    TChild InAddress(const TTag& tag);
    TChild InTeamEntryPerson(const TTag& tag);
    TChild InPerson(const TTag& tag);
    TChild InPersonName(const TTag& tag);
    TElement Contact(const TTag& tag);
    void UseClubAdresse(int adrNr);

    // IOF XML 2.0.3: XMLImportIOFEntryRelayV2.cpp
    TChild InListV2(const TTag& tag);
    TChild InClubEntry(const TTag& tag);
    TChild InClub(const TTag& tag);
    TChild InContact(const TTag& tag);
    TChild InEntry(const TTag& tag);
    TChild InEntryDate(const TTag& tag);
    TChild InEntryClass(const TTag& tag);
    TChild InTeamCompetitor(const TTag& tag);
    TChild InCompetitor(const TTag& tag);
    TChild InBirthDate(const TTag& tag);
    TChild InCCard(const TTag& tag);
    TChild AddressOrTele(const TTag& tag);
    void NextClubAdresseV2();

    QString ClubName() const;
    void WriteClub(); // once for each record
    void WriteTeam();
    void WriteEndOfRecord();
    QStringList TeamFields() const;
    QStringList MemberFields(const TMember& member) const;

    std::vector<TElement> open_; // from the root inwards
    TClub club_;
    TTeam team_;
    TXMLAdresse* adresse_ = &surplus_; // that is being filled
    TXMLAdresse surplus_;              // for which there is no room
    bool isClubWritten_ = false;
    int teams_ = 0;
};
