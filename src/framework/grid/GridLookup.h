// Cells whose value is chosen from a list: the number of a record in another table, shown as text,
// or one of some fixed values.
//
// The list of records is the view of a grid that the window itself keeps for it, with its dataset,
// order and layout. It drops down from the cell as a small table; several columns can share it.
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
    // Cells show the text that the list has for their key; one that isn't in the list shows
    // nothing. From now on the list can't be seen but in cells.
    void SetList(TZNGridView& list, const QString& keyField, const QString& textField);

    QString UnknownText; // native: why a text that the list hasn't is refused

    // With OnUnknown any text can be typed. When one is none of the list's, FindOther tells what
    // else it may mean; else the cell isn't left, and OnUnknown offers to make it. The events go on
    // before that, so it may ask.
    std::function<QVariant(const QString& text)> FindOther;
    TEvent<const QString&> OnUnknown;

    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
    void BeforeEdit() override; // another PC may have changed the list

    // --- For the editor ---
    TGridRecord Find(const QVariant& key) const;
    TGridRecord FindText(const QString& text) const; // the first one that begins so
    QVariant Key(TGridRecord record) const;
    QString Text(TGridRecord record) const;
    TGridDropDown* DropDown() const;

protected:
    void ListChanged();

private:
    QPointer<TGridDropDown> dropDown_;
    QString keyField_, textField_;
    mutable TDataSource source_;                      // of the list, to hear of changes
    mutable QHash<QString, TGridRecord> recordByKey_; // empty: to be made anew
};

// Some values, each with its text.
class TGridListProperties : public TGridLookupProperties {
public:
    ~TGridListProperties() override;

    struct TItem {
        QVariant Value;
        QString Text; // as it is to be read
    };
    void SetItems(const std::vector<TItem>& items);
};
