#include "data/export/CSVWriter.h"

#include "support/data/Exports.h"

#include <gmock/gmock.h>

TEST(CSVWriter, UsesTheDelimitersOfTheSettings) {
    const ExportSettings settings;
    EXPECT_EQ(CSVTextColumns({"Müller", ""}) + CSVValueColumns({"12", ""}) + CSVEmptyColumns(2),
              "\"Müller\";\"\";12;;;;");
    AppCfg().CSVStringDelimiter = 1;
    AppCfg().CSVDelimiter = 2;
    EXPECT_EQ(CSVTextColumns({"Müller"}) + CSVValueColumns({"12"}), "'Müller',12,");
    AppCfg().CSVStringDelimiter = 2;
    AppCfg().CSVDelimiter = 4;
    AppCfg().CSVDelimiterChar = '|';
    EXPECT_EQ(CSVTextColumns({"Müller"}) + CSVLabels({"Xtra"}, "1"), "Müller|Xtra1|");
}

// Imports find each column, whatever texts and delimiters are used.
TEST(CSVWriter, ColumnsAreReadAsTheyWereWritten) {
    const ExportSettings settings;
    const QStringList values{"Größe & Söhne",
                             "\"Turbo\" Altdorf",
                             "'s Heerenberg",
                             "a;b,c|d e\tf",
                             "O'Neill",
                             "12,50",
                             "",
                             "\"",
                             "<Text>",
                             "ends with \""};
    for (int delimiter = 0; delimiter <= 4; ++delimiter) {
        for (int quote = 0; quote <= 2; ++quote) {
            SCOPED_TRACE(testing::Message() << "delimiter " << delimiter << ", quote " << quote);
            AppCfg().CSVDelimiter = delimiter;
            AppCfg().CSVDelimiterChar = '|';
            AppCfg().CSVStringDelimiter = quote;
            EXPECT_EQ(ReadColumns(CSVTextColumns(values)), values);
            EXPECT_EQ(ReadColumns(CSVValueColumns(values)), values);
            EXPECT_EQ(ReadColumns(CSVLabels({"Datenbank Id"}, "1")), QStringList("Datenbank Id1"));
        }
    }
}

TEST(CSVWriter, TextsAreNotReadAsFormulas) {
    const ExportSettings settings;
    EXPECT_EQ(
        CSVTextColumns({"=A1", "+41 41 870", "+A1", "-", "-1+A1", "@x", "a=b", "-12,50", ""}) +
            CSVValueColumns({"-0:12", "-----"}),
        "\" =A1\";\"+41 41 870\";\" +A1\";\" -\";\" -1+A1\";\" @x\";\"a=b\";\"-12,50\";\"\";"
        "-0:12;-----;");
}

TEST(CSVWriter, LineBreaksInTextsAreRemoved) {
    const ExportSettings settings;
    EXPECT_EQ(CSVTextColumns({"Sturz\r\nam Posten 3"}), "\"Sturz am Posten 3\";");
}
