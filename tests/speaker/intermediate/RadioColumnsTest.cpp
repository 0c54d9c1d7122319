#include "speaker/intermediate/RadioColumns.h"

#include "data/rules/names/StaffelTexte.h"

#include <gtest/gtest.h>

TEST(RadioColumns, SavedColumnsAreMatchedToTheCurrentControls) {
    const QString ziel = GetZielstempelText(0, 999);
    const struct {
        QString Controls, Saved, Expected;
    } cases[] = {
        {"31,32,33", "", "1;0;31;32;33;"},
        {"31,32,33", "1;2;31;33;", "1;2;31;33;"},
        {"31,32,33", "0;2;33;31;", "0;1;31;33;"},
        {"31,33,34", "0;0;31;33;", "0;0;31;33;"},
        {"32,33", "1;3;31;32;33;", "1;2;32;33;"},
        {"31,32", "1;3;31;32;33;", "1;1;31;32;"},
        {"41,42", "0;1;31;", "1;0;41;42;"},
        {"31,32", "0;0;", "0;0;31;32;"},
        {"31,32", "1;0;-;", "1;0;-;"},
        {"31,32", "x;1;32;", "1;1;32;"},
        {"31,32", "0;x;32;", "1;0;31;32;"},
        {"31,32", "1;77;32;", "1;1;32;"},
        {"1 (31),2 (31)", "1;1;2 (31);", "1;1;2 (31);"},
        {"1 (32),3 (31)", "1;1;2 (31);", "1;1;3 (31);"},
        {"31," + ziel, "1;1;Finish punch;", "1;1;" + ziel + ';'},
        {"1,2,3,4,5,6,7,8,9,10,11,12", "", "1;0;1;2;3;4;5;6;7;8;9;10;"},
    };
    for (const auto& [controls, saved, expected] : cases) {
        EXPECT_EQ(TRadioColumns::Read(saved, controls.split(',')).Text().toStdString(),
                  expected.toStdString())
            << saved.toStdString();
    }
}
