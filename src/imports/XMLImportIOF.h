// The base of readers of IOF XML lists, 3.0 or 2.0.3. It walks through the elements, and knows
// those of a club and a runner. A reader has a function for each element with children, which says
// what to do with one:
//
//     TChild TMyReader::InClass(const TTag& tag) {
//         if (tag.Is("Id")) return Into(katNr_);
//         if (tag.Is("Fee")) return TElement{&TMyReader::InFee};
//         return {};
//     }
//
// An element that isn't known is ignored in 3.0, and the protocol names it. In 2.0.3 it is looked
// through, so that "Family" is found inside "PersonName".
#pragma once

#include "framework/basics/XMLAllg.h"

#include <array>
#include <functional>
#include <optional>

class TXMLImportIOF : public TXMLImport {
public:
    using TXMLImport::TXMLImport;

    void Clear() override;
    void DoStartTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEndTag(const QString& tag) override;
    void DoContent(const QString& text) override;

protected:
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
    // A function of this reader or of one derived from it.
    struct TChildren {
        TChildren() : Read(nullptr) {}
        template <class Reader>
        TChildren(TChild (Reader::*read)(const TTag& tag))
            : Read(static_cast<decltype(Read)>(read)) {}
        TChild (TXMLImportIOF::*Read)(const TTag& tag);
    };
    struct TElement {
        TChildren Children = {}; // none: all of them are passed over without a word
        std::function<void(const QString& text)> Content = {};
        std::function<void()> End = {};
    };
    static TElement Into(QString& field);
    static TElement FirstInto(QString& field); // while it is empty
    static TElement AddedTo(QString& field);   // behind a blank
    TElement Ignore(const TTag& tag);          // with all it holds; the protocol names it

    // Aborts for a version that isn't known. A root with attributes is one of 3.0.
    virtual bool IsVersion3(const TTag& root) const;
    // The version is known by now. Aborts for the root of another kind of list.
    virtual TChildren BeginList(const TTag& root) = 0;

    bool IsOris() const { return IsTag(Creator, "ORIS"); }
    static QString FirstOf(const QString& a, const QString& b,
                           const QString& c = {});               // that isn't empty
    static QStringList AdressFields(const TXMLAdresse& adresse); // the ten of a line
    static QString Sex(const TTag& tag); // "M" or "F"; empty when it isn't said

    // --- Clubs and addresses ---

    struct TClub {
        QString Nr, Name, ShortName, MediaName, Nat, Region, CzeAbk;
        bool IsNamed() const { return !(Nr + Name + ShortName + MediaName).isEmpty(); }
        int AdrNr = 0; // of the address that is being filled, from 1
        std::array<TXMLAdresse, 3> Adressen;
    };
    void FinishClub(); // before it is written

    // IOF XML 3.0
    TChild InOrganisation(const TTag& tag);
    TChild InAddress(const TTag& tag);
    TElement Contact(const TTag& tag);
    // IOF XML 2.0.3
    TChild InClub(const TTag& tag);
    TChild AddressOrTele(const TTag& tag);

    TClub club_;
    TXMLAdresse* adresse_ = &surplus_; // that is being filled
    bool LastContactCounts = false;    // in 2.0.3 a fourth address replaces the third

    // --- Runners ---

    struct TPerson {
        QString Family, Given, Sex, Jgg, DBIdNr, IOFIdNr;
        QString Card, DazeCard, SICard; // Card: while its system isn't known
        TXMLAdresse Adresse;
    };
    TElement Person(const TTag& tag); // in both versions
    TChild InCCard(const TTag& tag);  // 2.0.3

    TPerson* person_ = nullptr; // that is being filled

private:
    void BeginDocument(const TTag& root);
    void SetNation(const TTag& tag);
    void UseClubAdresse(int adrNr);
    void NextClubAdresseV2();
    TChild InOrganisationExtensions(const TTag& tag);
    TChild InRole(const TTag& tag);
    TChild InRolePerson(const TTag& tag);
    TChild InRoleName(const TTag& tag);
    TChild InContact(const TTag& tag);
    TElement BirthDate();
    TChild InBirthDate(const TTag& tag);
    TChild InPerson(const TTag& tag);
    TChild InPersonV2(const TTag& tag);
    TChild InPersonName(const TTag& tag);

    std::vector<TElement> open_; // from the root inwards
    TXMLAdresse surplus_;        // for which there is no room
};
