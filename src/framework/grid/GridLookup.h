// Cells whose value is chosen from a list: either the key of a record in another table, shown as a
// text, or one of several fixed values.
//
// For records, the window creates a grid view that drops down from the cell. Several columns can
// share it.
//
//     ClubListe = Named("ClubListe", new TZNGrid(this));
//     tvClubListe = ClubListe->AddView("tvClubListe");
//     …
//     auto& club = tvWorkGridDB->Column("ClubNr").SetProperties<TGridLookupProperties>();
//     club.SetList(*tvClubListe, "ClubNr", "Ort");
#pragma once

#include "framework/grid/GridColumn.h"
#include "tables/dataset/DataSource.h"

class TGridDropDown;

class TGridLookupProperties : public TGridEditProperties {
public:
    // Makes cells show the text that `list` has for their key, or nothing if `list` lacks the key.
    // From now on, `list` is only visible while it drops down from a cell.
    void SetList(TZNGridView& list, const QString& keyField, const QString& textField);

    QString UnknownText; // untranslated message for a typed text that isn't in the list

    // If OnUnknown is set, the user can type texts that aren't in the list. FindOther, if set, may
    // return a key for such a text. If there is none, the focus stays in the cell, and OnUnknown
    // offers to create the entry.
    std::function<QVariant(const QString& text)> FindOther;
    TEvent<const QString&> OnUnknown;

    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
    void BeforeEdit() override; // refreshes the list, which another PC may have changed

    // --- For the editor ---
    TGridRecord Find(const QVariant& key) const;
    // Returns the record with this text, or else the first that begins with it.
    TGridRecord FindByBeginning(const QString& text) const;
    QVariant Key(TGridRecord record) const;
    QString Text(TGridRecord record) const;
    TGridDropDown* DropDown() const;

protected:
    void ListChanged();

private:
    QPointer<TGridDropDown> dropDown_;
    QString keyField_, textField_;
    mutable TDataSource source_;                      // reports changes of the list's dataset
    mutable QHash<QString, TGridRecord> recordByKey_; // empty: Find() fills it again
};

// Cells that offer fixed values, each with its text.
class TGridListProperties : public TGridLookupProperties {
public:
    ~TGridListProperties() override;

    struct TItem {
        QVariant Value;
        QString Text; // already translated
    };
    void SetItems(const std::vector<TItem>& items);
};
