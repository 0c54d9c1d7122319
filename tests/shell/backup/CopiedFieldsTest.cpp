// Tests which fields each option of copying a competition includes.
#include "FilledCompetition.h"
#include "data/schema/FieldNames.h"

namespace {

struct TWay {
    const char* Name;
    TWKCopyOptions Kopie;
};

const QDate Day{2024, 5, 12}, NextYear{2025, 5, 11};

const TWay Ways[]{
    {"all", {.Datum = NextYear, .IsNew = true}},
    {"all parts, without results",
     {.Datum = NextYear,
      .IsNew = true,
      .All = false,
      .Club = true,
      .Kat = true,
      .Bahnen = true,
      .Teiln = true,
      .TeilnClearZiel = true}},
    {"teams without start numbers and courses",
     {.Datum = NextYear,
      .IsNew = true,
      .All = false,
      .Club = true,
      .Kat = true,
      .Teiln = true,
      .TeilnClearStartnr = true}},
    {"classes without their starts",
     {.Datum = NextYear, .IsNew = true, .All = false, .Kat = true, .KatClearStl = true}},
    {"clubs, classes and courses into the open one, which has none",
     {.All = false, .Club = true, .Kat = true, .Bahnen = true}},
    {"teams into the open one",
     {.All = false, .Club = true, .Kat = true, .Bahnen = true, .Teiln = true}},
};

// Each column is an option: "+" copies the field, "." doesn't. The first matching line applies.
const struct {
    const char *Table, *Fields, *Marks;
} Expected[]{
    {"WKCfg", "WKBez|WKNzDatum", "......"},
    {"WKCfg", "WKMldLateDatum", "......"},              // belongs to late entries
    {"WKCfg", "WKInsCodeList|WKLastInsCode", "+.+..."}, // credited controls belong to the cards
    {"WKCfg", "WKChipSystem|WKDauerSI|WKCalcZeitFormat", "++++.+"},
    {"WKCfg", "WKZielPostenTyp|WKDazeZielCodeNr.|WKStlStartNr1", "++++.+"},
    {"WKCfg", "WKApp|WKDBVersion|WKNullzeit|WKPunchZielzeit|WKStlStartNrKat",
     "++++++"}, // default settings
    {"WKCfg", ".*", "++++.."},

    {"Club", "SG.|SGAnz.", "+++..+"}, // payments and orders belong to the teams
    {"Club", ".*", "+++.++"},
    {"Adress", ".*", "+++.++"},

    {"Kat", "BahnNr\\d+", "++..++"},
    {"Kat", "StartNr1|StartZ1|Vakant|NotStartZ1\\d+|Restart.\\d+|ErgDr.*", "+++.++"},
    {"Kat", ".*", "++++++"},
    {"KatTyp", ".*", "++++++"},
    {"SpKat", ".*", "++++++"},

    {"Bahnen", ".*", "++..++"},
    {"BahnTeil", ".*", "++..++"},
    {"PosBes", ".*", "++..++"},
    {"PosReserv", ".*", "++..++"},

    {"Teiln", "StartNr", "++...+"},
    {"Teiln", "Start.*|Ziel.*|NCK.*|GutZeit|StrafZeit|StBlock", "+.+..+"},
    {"Teiln", ".*", "+++..+"},
    {"TeilnSt", "Start|Ziel|Zeit|NCKen|Gesagt|MergeText", "+.+..+"},
    {"TeilnSt", "Var|TbNr", "++...+"},
    {"TeilnSt", ".*", "+++..+"},

    {"Chip", ".*", "+.+..+"},
    {"SIStation", ".*", "+.+..+"},
    {"SIPunch", ".*", "+.+..+"},
    {"SpPunch", ".*", "+.+..+"},
    {"FinishLog", "StartNr|LNr", "+....+"},
    {"FinishLog", ".*", "+.+..+"},
};

const char* ExpectedOf(const QString& table, const QString& field) {
    for (const auto& line : Expected) {
        const QRegularExpression fields(QRegularExpression::anchoredPattern(line.Fields));
        if (table == line.Table && fields.match(field).hasMatch()) return line.Marks;
    }
    return "nobody has said";
}

class CopiedFields : public FilledCompetition {
protected:
    // Fills all number fields with 7, so that all records belong together.
    void FillEverything() {
        for (const QString& file : QDir(Verz).entryList({"*.dat"})) {
            TKarteiTable table(Verz, QFileInfo(file).completeBaseName());
            table.SetExclusive(true);
            const bool isSettings = table.TableName().compare("WKCfg", Qt::CaseInsensitive) == 0;
            if (!isSettings) table.EmptyTable();
            table.Open();
            isSettings ? table.Edit() : table.Append();
            for (int i = 0; i < table.FieldCount(); ++i) {
                TField& field = table.Fields(i);
                static const QStringList fixed{"WKApp", "WKDBVersion", "WKBez", "WKNzDatum",
                                               "WKNullzeit"};
                if (field.DataType() == ftAutoInc || fixed.contains(field.FieldName())) continue;
                field.SetValue(field.DataType() == ftBoolean    ? QVariant(true)
                               : field.DataType() == ftDateTime ? QVariant(Day.startOfDay())
                               : field.FieldName() == Teiln::IstStartgeld ? QVariant(8)
                                                                          : QVariant(7));
            }
            table.Post();
        }
    }
    // Returns the values of each table's first record.
    static std::map<QString, QVariant> Values(const QString& verz) {
        std::map<QString, QVariant> values;
        for (const QString& file : QDir(verz).entryList({"*.dat"})) {
            const QString name = QFileInfo(file).completeBaseName();
            TKarteiTable table(verz, name);
            table.Open();
            if (name == "KatTyp") table.Last(); // skips the default ones
            for (int i = 0; i < table.FieldCount() && !table.IsEmpty(); ++i) {
                values[name + '.' + table.Fields(i).FieldName()] = table.Fields(i).Value();
            }
        }
        return values;
    }
};

TEST_F(CopiedFields, DependOnTheChosenOptions) {
    FillEverything();
    const std::map<QString, QVariant> source = Values(Verz);
    std::map<QString, QString> marks;
    int number = 0;
    for (const TWay& way : Ways) {
        TWKCopyOptions kopie = way.Kopie;
        kopie.QuellVerz = Verz;
        kopie.ZielVerz = Root + "Kopie" + QString::number(++number);
        kopie.Bez = "Kopie";
        if (!kopie.IsNew) {
            CreateNeuenWK(kopie.ZielVerz);
            TQVWKDaten ziel;
            ziel.Create(kopie.ZielVerz);
            ziel.NzDatum = NextYear.startOfDay();
            ziel.NullZeit = AktWK()->NullZeit;
            ziel.WriteWKCfg(0);
        }
        CopyWK(kopie);
        const std::map<QString, QVariant> copy = Values(kopie.ZielVerz);
        for (const auto& [field, value] : source) {
            const auto found = copy.find(field);
            marks[field] += found != copy.end() && found->second == value ? '+' : '.';
        }
    }
    for (const auto& [field, found] : marks) {
        EXPECT_EQ(found.toStdString(), ExpectedOf(field.section('.', 0, 0), field.section('.', 1)))
            << field.toStdString();
    }
}

} // namespace
