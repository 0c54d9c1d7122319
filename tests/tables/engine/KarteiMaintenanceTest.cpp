#include "EngineTables.h"

namespace {

using testing::Contains;
using testing::HasSubstr;

class KarteiMaintenance : public EngineTables {
protected:
    TKarteiTable::TLogEvent Logger() {
        return [this](TKarteiTable&, const QString& line) { Log.push_back(line.toStdString()); };
    }
    std::vector<std::string> Log;
};

TEST_F(KarteiMaintenance, DamagedIndexIsFoundAndRepaired) {
    TKarteiTable& table = CreateRunners();
    EXPECT_THROW(table.RepairTable(), EDatabaseError);
    table.Close();
    EXPECT_TRUE(table.VerifyTable());
    std::filesystem::resize_file(Folder / "Teiln.idx", kartei::IndexHeaderSize + 100);

    table.OnVerifyLog = Logger();
    EXPECT_FALSE(table.VerifyTable());
    EXPECT_THAT(Log, Contains(HasSubstr("Indexes do not match")));
    QString last;
    table.OnRepairProgress = [&](TKarteiTable&, const QString& step, int percentDone) {
        last = step + " " + QString::number(percentDone);
    };
    EXPECT_FALSE(table.RepairTable());
    EXPECT_TRUE(table.RepairTable(true));
    EXPECT_EQ(last, "Rebuilding indexes 100");
    table.OnUpgradeLog = Logger();
    table.UpgradeTable();
    EXPECT_THAT(Log.back(), HasSubstr("already at the highest"));
    table.SetIndexName("Name");
    table.Open();
    EXPECT_TRUE(table.FindKey({"Zimmermann"}));
}

TEST_F(KarteiMaintenance, NewFieldDoesNotInheritFromADroppedOne) {
    TKarteiTable& table = CreateRunners();
    table.Close();
    table.FieldDefs().Update();
    const TKarteiFieldDef number = table.FieldDefs()[0];
    table.FieldDefs().Clear();
    table.FieldDefs().Add("Verein", ftString, 20);
    table.FieldDefs().Add(number);
    table.IndexDefs().Clear();
    table.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
    QString lost;
    table.OnDataLost = [&](TKarteiTable&, TDataLossCause, const QString& context, bool&, bool&) {
        lost = context;
    };
    table.AlterTable({.LocaleID = 1031});
    EXPECT_EQ(lost, "Name");
    table.Open();
    ASSERT_TRUE(table.FindKey({2}));
    EXPECT_TRUE(table.FieldByName("Verein").IsNull());
}

} // namespace
