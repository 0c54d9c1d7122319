// Checks the pages of each list of the menu with the longest usual names, in German and in English.
// QV_PICTURES=folder saves the pages as PDF files. Protocols are empty until an import or a check
// has run. So the test also fills all layouts with sample lines.
#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/FeldIds.h"
#include "framework/config/QVAppCfg.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/output/OutputRun.h"
#include "reports/print/ZNReportPrintPDF.h"
#include "reports/window/ListForm.h"
#include "reports/window/ReportCanvas.h"
#include "reports/window/ReportFelder.h"
#include "results/window/ErgListen.h"
#include "shell/MainMenu.h"
#include "support/app/Program.h"
#include "support/archive/Archive.h"
#include "support/data/Race.h"

#include <QDir>
#include <QScopeGuard>
#include <QSet>
#include <set>

namespace {

constexpr int NameLetters = 40;
constexpr int TenthsPerInch = 254, PointsPerInch = 72, Dpi = 1440;

// Measures texts as on pages, with the printer's column gap, which is wider than the screen's.
class TPageCanvas : public TReportCanvas {
public:
    TPageCanvas(QPainter& painter, const TZNReportWriter& report)
        : TReportCanvas(painter, report),
          gap_(1.5 * GetAvgCharSize(QFontMetricsF(FontOf(report.DefaultFont)))) {
        const int page = report.Orientation == poLandscape ? 2970 : 2100;
        Width = Pixels(page - report.LRand - report.RRand);
    }
    double Width;

    // Returns the unused width: the rest of the page, and columns that are mostly empty.
    double RoomOf(int zTyp) const {
        const TRptLabelListe& liste = Report.ColumnsOfLineType(zTyp);
        std::vector<int> used(liste.Count());
        int lines = 0;
        for (const TReportZeile& zeile : Report.ZeilenListe) {
            if (zeile.zTyp != zTyp) continue;
            ++lines;
            const QStringList fields = zeile.Zeilentext.split('\t');
            for (int i = 0; i < liste.Count(); ++i) used[i] += !fields.value(i).isEmpty();
        }
        double room = Width - Pixels(liste.GetPrinterGesamtBreite());
        for (int i = 0; i < liste.Count(); ++i) {
            if (liste[i].ShowField && used[i] <= lines / 5) room += Pixels(liste[i].Breite);
        }
        return room;
    }

    static double Pixels(double tenths) { return tenths * Dpi / TenthsPerInch; }
    static QFont FontOf(const TZNFont& font) {
        QFont result = font.ToQFont();
        result.setPixelSize(font.Size * Dpi / PointsPerInch);
        result.setHintingPreference(QFont::PreferNoHinting);
        return result;
    }

protected:
    TSpan GetSpan(const TRptLabel& column) const override {
        return {Pixels(column.XPos), Pixels(column.Breite) - gap_};
    }
    double GetGap() const override { return gap_; }
    QFont GetFont(const TZNFont& font) const override { return FontOf(font); }
    double GetLineDist(const TRptLabelListe&) const override { return 0; }
    QPen GetRulePen() const override { return {}; }

private:
    const double gap_;
};

class Pages : public ProgramTest {
protected:
    // Reports shortened texts that would have room. Reports each kind of text only once.
    void CheckTexts(const TPageCanvas& canvas, const std::vector<TLineText>& texts,
                    const QStringList& whole, const TRptLabelListe& liste, double room,
                    bool isCaption) {
        for (const TLineText& text : texts) {
            if (!text.IsShortened) continue;
            const QString& full = whole[text.Column];
            const int feld = liste[text.Column].FeldId;
            const bool isName = !isCaption && Names.contains(feld);
            const double missing = QFontMetricsF(text.Font).horizontalAdvance(full) - text.Width;
            if (isName && (full.size() > NameLetters || room < missing)) continue;
            const QString told = QString("%1 %2 (%3)%4: \"%5\" is shown as \"%6\"")
                                     .arg(List, liste.Name)
                                     .arg(feld)
                                     .arg(isCaption ? " caption" : "", full, text.Text);
            const QString kind = List + liste.Name + QString::number(feld) + QChar('0' + isCaption);
            if (Told.insert(kind).second) ADD_FAILURE() << told.toStdString();
        }
    }

    void CheckPages(TZNReportWriter& report) {
        QImage image(1, 1, QImage::Format_RGB32);
        QPainter painter(&image);
        TPageCanvas canvas(painter, report);
        for (const TRptLabelListe& liste : report.RptLabelListe) {
            if (!liste.HeaderAusgeben) continue;
            QStringList captions;
            for (const TRptLabel& column : liste) captions += column.Caption;
            CheckTexts(canvas, canvas.LayOutCaptions(liste, canvas.Width, report.DefaultFont),
                       captions, liste, 0, true);
        }
        std::map<int, double> rooms;
        for (const TReportZeile& zeile : report.ZeilenListe) {
            if (zeile.zTyp != ztHeader && zeile.zTyp <= ztListe) continue;
            const auto [room, isNew] = rooms.try_emplace(zeile.zTyp);
            if (isNew) room->second = HasRoom ? canvas.RoomOf(zeile.zTyp) : 0;
            QStringList fields = zeile.Zeilentext.split('\t');
            for (QString& field : fields) ParseRptFontStyle(field);
            CheckTexts(canvas, canvas.LayOutLine(zeile, canvas.Width), fields,
                       report.ColumnsOfLineType(zeile.zTyp), room->second, false);
        }
    }

    static QStringList ShippedLayouts(const char* mask) {
        return QDir(AppCfg().GetAppDefaultVerz()).entryList({mask}, QDir::Files);
    }

    using TColumns = std::set<std::pair<int, int>>; // line, 0 being the header, and field
    static TColumns ColumnsOf(const QString& file) {
        TColumns columns;
        const auto add = [&](int line, const TRptLabelListe& liste) {
            for (const TRptLabel& column : liste) columns.emplace(line, column.FeldId);
        };
        TZNReportWriter layout(nullptr, nullptr);
        for (int id = 0; layout.ReadFromFile(AppCfg().GetAppDefaultVerz() + file, id, false);
             ++id) {
            add(0, layout.HeaderLabelListe);
            for (int n = 1; n <= layout.RptLabelListe.Anzahl; ++n) add(n, layout.RptLabelListe[n]);
        }
        return columns;
    }

    static std::set<int> ShownFields() { // fields that some list shows
        std::set<int> shown;
        for (const QString& file : ShippedLayouts("*.znrpt")) {
            for (const auto& [line, feld] : ColumnsOf(file)) shown.insert(feld);
        }
        return shown;
    }

    // Returns the shared fields. They are more than a single list can show.
    static TListFields SharedFields() {
        static TMemTable none("None", {});
        TListFields fields;
        fields.Add(LaeuferFelder(none));
        fields.Add({KatFelder(none, {}), ClubFelder(none, {}), AdressFelder(none, {})});
        return fields;
    }

    // Names and remarks of any length.
    const QList<int> Names{
        Feld::Name,    Feld::Nachname, Feld::Vorname, Feld::Staffel,     Feld::Verein,  Feld::StBez,
        Feld::Ort,     Feld::Text,     Feld::PBes,    Feld::NCKommentar, Feld::AdrName, Feld::EMail,
        Feld::Strasse, Feld::AdrOrt,   Feld::Region,  Feld::KatTx,       Feld::BahnBez};
    std::set<QString> Told;
    bool HasRoom = true; // false if other competitions fill the empty columns
    QString List;
};

class ListPages : public Pages,
                  public testing::WithParamInterface<std::tuple<const char*, TLanguage>> {
protected:
    void FillWithLongNames() const;
    void Change(const QString& name,
                const std::function<Competition::TValues(int)>& valuesOf) const {
        TKarteiTable table = Wk.Table(name);
        table.Open();
        for (int i = 0; !table.Eof(); table.Next(), ++i) {
            table.Edit();
            for (const auto& [field, value] : valuesOf(i)) table.FieldByName(field).SetValue(value);
            table.Post();
        }
    }

    // Columns with the same head can't be told apart. Only "Anz" may occur several times: each is
    // the count for the fee in the next column.
    void CheckExport(TBaseReportForm& report) const {
        if (report.miExport->isHidden() || !report.miExport->isEnabled()) return;
        QStringList heads = report.GetCSVHeader().split(';', Qt::SkipEmptyParts);
        heads.removeAll(MLText("Anz"));
        heads.sort();
        const auto twice = std::ranges::adjacent_find(heads);
        if (twice != heads.end()) ADD_FAILURE() << qPrintable(List + ": " + *twice + " twice");
    }

    void NoteFields(const TBaseReportForm& report) {
        const auto* const list = dynamic_cast<const TListForm*>(&report);
        if (!list) return;
        const std::vector<int> shared = SharedFields().FieldIds();
        TColumns declared;
        for (const auto& [line, fields] : list->DeclaredLines()) {
            for (const int feld : fields.FieldIds()) {
                if (!std::ranges::count(shared, feld)) declared.emplace(line, feld);
            }
        }
        Lists.push_back(
            {List, declared, ColumnsOf('L' + report.ReportWriter.ReportIdStr + ".znrpt")});
    }

    // Each field must be in some layout of its list, else nobody can show it. Lists derived from
    // another one may omit fields.
    void CheckFields() const {
        for (const TListColumns& list : Lists) {
            for (const auto& field : list.Declared) {
                const auto shows = [&](const TListColumns& base) {
                    return base.Declared.contains(field) && base.Shown.contains(field) &&
                           std::ranges::includes(list.Declared, base.Declared);
                };
                if (std::ranges::any_of(Lists, shows)) continue;
                ADD_FAILURE() << qPrintable(list.Name) << ": no layout has field " << field.second
                              << " in line " << field.first;
            }
        }
    }

    struct TListColumns {
        QString Name;
        TColumns Declared, Shown;
    };
    std::vector<TListColumns> Lists; // from the menu

    static void SavePages(TBaseReportForm& report, const QString& name) {
        const QString folder = qEnvironmentVariable("QV_PICTURES");
        if (folder.isEmpty()) return;
        report.ReportWriter.PdfFileName = folder + '/' + name + ".pdf";
        TZNReportPrintPDF(report.ReportWriter, GetReportHead(report)).Print();
    }
};

// Adds names of 40 letters, four-digit bib numbers, times over an hour with tenths, courses, cards
// and bills.
void ListPages::FillWithLongNames() const {
    AktWK()->ChipOptions.WKCalcZeitFormat = SSMMSSZ;
    AktWK()->WriteWKCfg(0);
    AddRace(Wk, R"(
        Damen-145-AB AnzL=3 KatLang=Damen_145_offen_ABCD Startgeld=130 BahnNr1=1 BahnNr2=1 BahnNr3=2 KatTx=Start_am_Bahnhof
            A  130    258   395
            B  131    262/3 399
            C  140:30 270   -
            D  141    282   400:20 StrafZeit=3 GutZeit=1
            E  -/1    -     -
            F  130    M259  396    NCKommentar=P45
    )");
    const QStringList clubs{"Bad Harzburg-Braunlage", "Schwaebisch Gmuend-Heubach", "Cham"};
    for (int nr = 1; nr <= 3; ++nr) {
        const int adress = Wk.Add("Adress", {{"Name", "Hohenberg-Wertheim"},
                                             {"Vorname", "Maria-Magdalena"},
                                             {"Strasse", "Alte Harzburger Str. 112"},
                                             {"PLZ", "38667"},
                                             {"Ort", clubs[nr - 1]},
                                             {"Tel", "+49 5322 123456-78"},
                                             {"EMail", "maria.hohenberg-wertheim@verein.example"}});
        Wk.Set("Club", nr,
               {{"Ort", clubs[nr - 1]}, {"Region", "Niedersachsen"}, {"AdressIdNr1", adress}});
    }
    Change("Teiln", [](int i) -> Competition::TValues {
        return {{"StartNr", 1101 + i},
                {"ClubNr", 1 + i % 3},
                {"StBez", i % 3 == 1 ? QString("Damen %1").arg(i / 3 + 1)
                                     : QString("Mannschaft %1").arg(i / 3 + 11)}};
    });
    Change("TeilnSt", [](int i) -> Competition::TValues {
        return {{"Name", i % 2 ? "Hohenberg-Wertheim-Stolb" : "Huber"},
                {"Vorname", i % 2 ? "Maria-Magdalena" : "Urs"},
                {"Jgg", 1980},
                {"ChipNr", 8500101 + i},
                {"Var", "A"},
                {"MietChip", i % 3 == 0}};
    });

    for (const auto& [nr, name] : {std::pair(1, "Damen lang ab Bahnhof"), {2, "Kurz"}}) {
        Wk.Add("Bahnen", {{"BahnNr", nr}, {"Bez", name}});
        for (const QString& var : {"A", "B"}) {
            Competition::TValues part{
                {"BahnNr", nr}, {"TbNr", 1}, {"Var", var}, {"BahnKm", 12.4}, {"BahnHm", 340}};
            for (int i = 1; i <= 14; ++i) {
                part.push_back({QString("CodeNr%1").arg(i), 130 + i + (var == "B" && i == 2) * 20});
            }
            Wk.Add("BahnTeil", part);
        }
    }
    TKarteiTable runners = Wk.Table("TeilnSt");
    TKarteiTable chipDB = Wk.Table("Chip");
    chipDB.Open();
    int count = 0;
    for (runners.Open(); !runners.Eof(); runners.Next()) {
        if (++count % 5 == 0) continue;
        TChipSatz chip(Wk.Daten(), runners.FieldByName("IdNr").AsInteger());
        chip.ChipNr = runners.FieldByName("ChipNr").AsInteger();
        chip.ChipVersion = ChipTyp::SI6;
        const int start = (runners.FieldByName("LNr").AsInteger() - 1) * 130 * Zeit::Minute;
        for (int i = 1; i <= 14; ++i) {
            if (count % 4 == 0 && i == 5) continue;
            chip.Stempel.Add(0, 130 + i, start + i * 9 * Zeit::Minute);
        }
        chip.WriteToDB(chipDB, false);
    }
}

class LayoutPages : public Pages, public testing::WithParamInterface<TLanguage> {
protected:
    // These reports are empty until an import, a check or a readout fills them.
    const QSet<int> Protocols{3080002, 4070001, 5010001, 5020001, 5040001,
                              5070005, 5070006, 5090001, 5130001, 5150001,
                              5210001, 5270001, 6050001, 6110001, 83560001};

    // Returns the longest usual text of a field, or "1" if `samples` lacks the field.
    static QString SampleOf(int feld) {
        static const std::map<int, const char*> samples{
            {Feld::Name, "Hohenberg-Wertheim-Stolb Maria-Magdalena"},
            {Feld::Staffel, "Schwaebisch Gmuend-Heubach Mannschaft 11"},
            {Feld::KatKurz, "Damen-145-AB"},
            {Feld::KatLang, "Damen_145_offen_ABCD"},
            {Feld::StartNr, "1101"},
            {Feld::LNr, "3"},
            {Feld::ChipNr, "8500101"},
            {Feld::Startzeit, "12:10:36"},
            {Feld::Zielzeit, "14:25:48,2"},
            {Feld::Zeit, "2:15:12,8"},
            {Feld::Gesamtzeit, "12:15:12,8"},
            {Feld::Stempel, "12:10:36"},
            {Feld::Lesezeit, "12:10:36"},
            {Feld::Posten, "131"},
            {Feld::CodeNr, "131"},
            {Feld::Platz, "112"},
            {Feld::Text, ""}, // only for errors
            {Feld::LeereSpalte, ""},
            {Feld::NCKommentar, ""},
        };
        const auto sample = samples.find(feld);
        return sample == samples.end() ? "1" : sample->second;
    }

    // Long names of runners and teams alternate, since both in one line may not fit the page.
    static void FillWithSamples(TZNReportWriter& report) {
        for (int n = 1; n <= report.RptLabelListe.Anzahl; ++n) {
            for (const int shortened : {Feld::Name, Feld::Staffel}) {
                QString zeile;
                for (TRptLabel& column : report.RptLabelListe[n]) {
                    if (column.SerienIndex > 0) { // differs between windows
                        column.Caption.clear();
                    } else {
                        zeile += column.FeldId == shortened ? "Huber" : SampleOf(column.FeldId);
                    }
                    zeile += '\t';
                }
                report.WriteList(n, zeile, 1);
            }
        }
    }

    // Narrow labels may shorten names, but no other texts.
    void CheckLabel(const TZNLabelLayout& layout) {
        const double width =
            (210.0 - layout.LRandMM - layout.RRandMM) / std::max(1, layout.AnzSpalten);
        for (const TLabelFeld& feld : layout.FeldListe) {
            const bool isFixed = feld.FeldId == Feld::Text;
            if (!isFixed && Names.contains(feld.FeldId)) continue;
            const QString text = isFixed ? feld.FixedTextToDraw() : SampleOf(feld.FeldId);
            const QFont font = TPageCanvas::FontOf(feld.Font ? *feld.Font : layout.DefaultFont);
            const double room = std::min<double>(feld.Breite, width - feld.XPos);
            EXPECT_LE(QFontMetricsF(font).horizontalAdvance(text), TPageCanvas::Pixels(room * 10))
                << qPrintable(List + ' ' + feld.GetDescription() + ": " + text);
        }
    }
};

} // namespace

TEST_P(LayoutPages, ShowNamesUnshortened) {
    ASSERT_NO_FATAL_FAILURE(Start(GetParam()));
    const QString folder = AppCfg().GetAppDefaultVerz();
    for (const QString& file : ShippedLayouts("*.znrpt")) {
        List = file;
        HasRoom = Protocols.contains(file.mid(1, 9).toInt());
        TZNReportWriter report(nullptr, nullptr);
        ASSERT_TRUE(report.ReadFromFile(folder + file, 0, false));
        FillWithSamples(report);
        CheckPages(report);
    }
    for (const QString& file : ShippedLayouts("*.znlbl")) {
        List = file;
        TZNLabelLayout layout(nullptr);
        for (int id = 0; layout.ReadFromFile(folder + file, id, false); ++id) CheckLabel(layout);
        EXPECT_FALSE(layout.FeldListe.empty()) << qPrintable(file);
    }
}

TEST_F(Pages, EverySharedFieldIsShownInAtLeastOneLayout) {
    ASSERT_NO_FATAL_FAILURE(Start());
    const std::set<int> shown = ShownFields();
    struct : ILabelFieldDefs {
        void InsertFeldDef(const QString& /*name*/, int feld) override { Ids.insert(feld); }
        std::set<int> Ids;
    } shared;
    SharedFields().InsertFeldDefsInto(shared);
    EXPECT_GT(shared.Ids.size(), 20u);
    for (const int feld : shared.Ids) EXPECT_TRUE(shown.contains(feld)) << feld;
}

// Lists of the same kind may differ only in their groups and texts.
TEST_F(Pages, ResultListsOfOneKindHaveTheSameFields) {
    ASSERT_NO_FATAL_FAILURE(Start());
    std::map<TErgContent, TColumns> kinds;
    for (const TErgListe& liste : ErgListen) {
        TColumns columns = ColumnsOf(QString("L%1.znrpt").arg(liste.Code, 9, 10, QChar('0')));
        std::erase_if(columns, [](const auto& column) {
            return column.first == 0 || column.second == Feld::KatTx;
        });
        EXPECT_EQ(columns, kinds.try_emplace(liste.Content, columns).first->second) << liste.Titel;
    }
}

INSTANTIATE_TEST_SUITE_P(, LayoutPages, testing::Values(German, English), [](const auto& info) {
    return info.param == German ? "German" : "English";
});

TEST_P(ListPages, ShowNamesUnshortened) {
    const auto [menuName, language] = GetParam();
    FillWithLongNames();
    AddArchive();
    ASSERT_NO_FATAL_FAILURE(Start(language));
    // Checks each field that a window writes. CheckFields() knows only the fields that a list
    // declares.
    TReportFelder::Watch([this, shown = ShownFields()](const TZNReportWriter&, int, int feld) {
        if (!shown.contains(feld) && Told.insert(List + QString::number(feld)).second)
            ADD_FAILURE() << qPrintable(List) << ": no layout of any list has field " << feld;
    });
    const auto end = qScopeGuard([] { TReportFelder::Watch({}); });
    const auto menu = std::ranges::find(MainMenus(), std::string_view(menuName), &TMenu::Name);
    for (const TMenuColumn& column : menu->Columns) {
        for (const TMenuGroup& group : column) {
            for (const TMenuEntry& entry : group.Entries) {
                const TMenuAction& action = entry.Action;
                const bool isList =
                    action.Opens == TOpens::Report || action.Opens == TOpens::ReportOf;
                if (!isList || action.Guard != TGuard::None) continue;
                if (entry.OnlyFor == TOnlyFor::Daze) continue;
                List = entry.Name;
                HasRoom = List != "miZielReportsPruefen"; // no runner has been seen there
                auto* const report = Open<TBaseReportForm>(entry.Name);
                if (!report) continue;
                CheckPages(report->ReportWriter);
                CheckExport(*report);
                NoteFields(*report);
                SavePages(*report, List + (language == German ? "_de" : "_en"));
                report->Close();
                Settle();
            }
        }
    }
    CheckFields();
}

static std::vector<const char*> MenuNames() {
    std::vector<const char*> names;
    for (const TMenu& menu : MainMenus()) names.push_back(menu.Name);
    return names;
}

INSTANTIATE_TEST_SUITE_P(, ListPages,
                         testing::Combine(testing::ValuesIn(MenuNames()),
                                          testing::Values(German, English)),
                         [](const auto& info) {
                             return std::string(std::get<0>(info.param)) +
                                    (std::get<1>(info.param) == German ? "_German" : "_English");
                         });
