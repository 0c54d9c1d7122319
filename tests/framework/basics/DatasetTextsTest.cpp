#include "framework/basics/DatasetTexts.h"

#include "tables/memory/MemTable.h"

#include <gtest/gtest.h>

TEST(DatasetTexts, WritesNamesInTheirLayout) {
    TMemTable runners("TeilnSt", {{"Name2", ftString, 24}, {"Vorname2", ftString, 16}});
    runners.Open();
    struct TNameCase {
        QVariant Name;
        QVariant FirstName;
        const char* Texts[4]; // by layout
    };
    const TNameCase cases[] = {
        {" Meier", "Anna", {"Anna Meier", "Meier Anna", "Meier, Anna", "Anna Meier"}},
        {"Meier", QVariant(), {"Meier", "Meier ", "Meier", "Meier"}},
        {QVariant(), "Anna", {"Anna ", "Anna", "Anna", "Anna "}},
    };
    for (const TNameCase& c : cases) {
        runners.Append();
        runners.FieldByName("Name2").SetValue(c.Name);
        runners.FieldByName("Vorname2").SetValue(c.FirstName);
        runners.Post();
        for (int layout = 0; layout < 4; ++layout) {
            EXPECT_EQ(GetNameStr(runners, layout, "2").toStdString(), c.Texts[layout]);
        }
    }
}
