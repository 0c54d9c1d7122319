/*
 * Simulates a second user who changes or deletes a record between the moment it is shown and the
 * moment it is edited or deleted here. A test first arms the store through the table, then calls
 * Edit or Delete. The store runs the armed change and throws, the table's error handler refreshes
 * and asks for a retry, and the retry meets the changed data.
 */
#include "support/tables/DatasetContract.h"
#include "tables/memory/MemStore.h"

namespace {

// Another user changes or deletes the record just before it is edited or deleted here.
class TSharedStore : public TMemStore {
public:
    TSharedStore() : TMemStore(1031) {
        ClearAndSetFieldDefs({{"IdNr", ftInteger}, {"Name", ftString, 20}});
    }
    void ReadAndLockRecord(TStoreRecord& record) override {
        Interfere(record);
        TMemStore::ReadAndLockRecord(record);
    }
    void DeleteRecord(const TStoreRecord& record) override {
        Interfere(record);
        TMemStore::DeleteRecord(record);
    }

    std::function<void(const TStoreRecord& record)> Meanwhile;

private:
    void Interfere(const TStoreRecord& record) {
        if (!Meanwhile) return;
        // Meanwhile is emptied before the change runs, so the interference happens once and the
        // retry reaches the base class. Without that, each retry would fail again.
        std::exchange(Meanwhile, {})(record);
        throw EDatabaseError("changed by another user");
    }
};

class TSharedTable : public TDataSet {
public:
    TSharedTable() : TDataSet(std::make_unique<TSharedStore>()) {
        Open();
        AddRecord(*this, {1, "Meier"});
        AddRecord(*this, {2, "Huber"});
        First();
        // The handler is set after the two records are added, and First makes Meier the record
        // that the tests act on.
        OnEditError = OnDeleteError = [](TDataSet& t, const EDatabaseError&, TDataAction& action) {
            t.Refresh();
            action = daRetry;
        };
    }
    QString TableName() const override { return "Teiln"; }
    void EmptyTable() override {}

    void OtherUserDeletes() {
        Shared().Meanwhile = [this](const TStoreRecord& record) {
            // The qualified call goes straight to the base class and does not pass through the
            // override above.
            Shared().TMemStore::DeleteRecord(record);
        };
    }
    void OtherUserRenames(const QString& name) {
        Shared().Meanwhile = [this, name](const TStoreRecord& record) {
            const auto other = Shared().CreateRecordBuffer();
            other->Assign(record);
            // Fields count from 0, so 1 is Name. The change is made on a copy, and the caller's
            // record keeps the old name until it is read again.
            other->SetValue(1, name);
            Shared().ModifyRecord(*other);
        };
    }

private:
    // The cast is valid because the constructor gives the dataset a TSharedStore.
    TSharedStore& Shared() { return static_cast<TSharedStore&>(Store()); }
};

} // namespace

TEST(OtherUsers, EditReadsWhatAnotherUserHasChanged) {
    TSharedTable table;
    table.OtherUserRenames("Meier-Frei");
    table.Edit();
    EXPECT_EQ(table.State(), dsEdit);
    EXPECT_EQ(table.FieldByName("Name").AsString(), "Meier-Frei");
}

// After the refresh, the next record is active. It must not get the values for the deleted one.
TEST(OtherUsers, ADeletedRecordIsNotReplacedByItsNeighbour) {
    {
        TSharedTable table;
        table.OtherUserDeletes();
        // The retry is requested while Huber is current after the refresh. Edit must still fail
        // and leave the table browsing.
        EXPECT_THROW(table.Edit(), EDatabaseError);
        EXPECT_EQ(table.State(), dsBrowse);
        EXPECT_EQ(Column(table, "IdNr"), "2");
    }
    {
        TSharedTable table;
        table.OtherUserDeletes();
        EXPECT_THROW(table.Delete(), EDatabaseError);
        // Had the retry deleted the neighbour, no record would be left here.
        EXPECT_EQ(Column(table, "IdNr"), "2");
    }
}
