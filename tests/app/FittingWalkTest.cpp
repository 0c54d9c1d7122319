// Runs random commands in the program's own windows. After each import of courses or forkings, its
// protocol must name the new inconsistencies (data/rules/Inconsistencies.h). Each runner must keep
// the variant on his printed map, unless the protocol names him or his leg.
//
// If a sequence of commands fails, the test removes all steps that the failure doesn't need.
//
//     QV_WALKS=200 test_app --gtest_filter='*FittingWalk*'
#include "courses/import/QVBahnImportDlg.h"
#include "courses/import/QVBahnVerteilungImport.h"
#include "courses/rules/BahnDefs.h"
#include "data/rules/Inconsistencies.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/StaffelKombis.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardIntake.h"
#include "framework/work/BaseWork.h"
#include "imports/OLRptImportBase.h"
#include "platform/files/Files.h"
#include "support/app/Program.h"
#include "support/chips/SimCard.h"

#include <random>
#include <ranges>

namespace {

struct TStep {
    int Command, A, B; // A and B choose among the existing data

    QString Text() const { return QString("%1(%2,%3): ").arg(Command).arg(A).arg(B); }
};

class FittingWalk : public ProgramTest {
protected:
    FittingWalk() {
        for (int team = 1; team <= Wk.Count(Teiln::Table); ++team) {
            Competition::TValues values;
            for (int leg = 1; leg <= 3; ++leg) {
                values.insert(values.end(),
                              {{Teiln::Ziel(leg), Zeit::Keine}, {Teiln::NCKen(leg), 0}});
                if (leg > 1) values.emplace_back(Teiln::Start(leg), Zeit::Keine);
            }
            Wk.Set(Teiln::Table, team, values);
        }
        AddCourses();
        QDir().mkpath(Kept);
        Copy(Verz, Kept);
    }

    // H21 gets a forked course, D21 a course in simple mode.
    void AddCourses() const {
        Wk.Add(Bahnen::Table, {{Bahnen::Bez, "Lang"}, {Bahnen::AnzTb, 1}, {Bahnen::AnzVar, 3}});
        Wk.Add(Bahnen::Table, {{Bahnen::Bez, "Kurz"},
                               {Bahnen::SimpleModus, true},
                               {Bahnen::AnzTb, 1},
                               {Bahnen::AnzVar, 2}});
        for (const auto& [bahnNr, tbNr, var] :
             {std::tuple(1, 1, "A"), {1, 1, "B"}, {1, 1, "C"}, {2, 1, "A"}, {2, 2, "A"}}) {
            Wk.Add(BahnTeil::Table, {{BahnTeil::BahnNr, bahnNr},
                                     {BahnTeil::TbNr, tbNr},
                                     {BahnTeil::Var, var},
                                     {BahnTeil::BahnKm, 3.5},
                                     {BahnTeil::CodeNr(1), 30 + bahnNr}});
        }
        Wk.Set(Kat::Table, 1, {{Kat::BahnNr(1), 1}, {Kat::BahnNr(2), 1}, {Kat::BahnNr(3), 1}});
        Wk.Set(Kat::Table, 2, {{Kat::BahnNr(1), 2}, {Kat::BahnNr(2), 2}});
        for (int i = 1; i <= Wk.Count(TeilnSt::Table); ++i) {
            const int lNr = Wk.Value(TeilnSt::Table, i, TeilnSt::LNr).toInt();
            const bool isFirst = Wk.Value(TeilnSt::Table, i, TeilnSt::StIdNr).toInt() <= 3;
            Wk.Set(TeilnSt::Table, i,
                   {{TeilnSt::Var, isFirst ? QString(QChar('A' + lNr - 1)) : QString("A")},
                    {TeilnSt::TbNr, isFirst ? QVariant() : lNr}});
        }
    }

    static void Copy(const QString& from, const QString& to) {
        GetDefaultSession().DropConnections();
        for (const QFileInfo& file : QDir(from).entryInfoList(QDir::Files)) {
            if (!QStringList{"dat", "idx", "blb"}.contains(file.suffix())) continue;
            QFile::remove(to + '/' + file.fileName());
            ASSERT_TRUE(QFile::copy(file.filePath(), to + '/' + file.fileName()));
        }
    }

    using TKeys = std::set<TInconsistency::TKey>;
    static constexpr int Commands = 7;

    static void Agree(TZNForm* box) {
        auto* yes = FindPart<QWidget>(box, "btn_Yes");
        yes && yes->isVisible() ? Click(yes) : Press(box, "Enter");
    }
    template <class... Keys>
    static void Type(TBaseWorkForm& window, int row, const QString& column, const Keys&... keys) {
        TZNGridView& view = *window.WorkGrid->ActiveView();
        if (view.RowCount() == 0) return;
        view.FocusRow(row % view.RowCount());
        view.FocusColumn(&view.Column(column));
        view.setFocus();
        view.ShowEditor();
        Press(&window, keys..., "Enter", "Esc");
    }
    void Run(const TStep& step) {
        const int a = step.A, b = step.B;
        switch (step.Command) {
        case 0:
            return Type(*Open<TBaseWorkForm>("miMldTeilnehmer"), a, Teiln::KatNr,
                        b % 2 ? "H21" : "D21");
        case 1:
            return Type(*Open<TBaseWorkForm>("miBahnBahnen"), a, Bahnen::AnzVar,
                        QString::number(1 + b % 3));
        case 2:
            return Type(*Open<TBaseWorkForm>("miBahnKategorien"), a, Kat::BahnNr(1 + b % 2),
                        b % 3 ? "Lang" : "Kurz");
        case 3:
            return ImportCourses(1 + b % 3);
        case 4:
            return ImportCorrected(a, b);
        case 5:
            return ImportVerteilung(a, b);
        default:
            return ReadCard(a);
        }
    }
    void ImportCourses(int variants) {
        QByteArray file = "QV0015;\n\n\n;1;Lang;;;0;" + QByteArray::number(variants) + ";1\n\n";
        for (int i = 0; i < variants; ++i) {
            file +=
                QByteArray("1;1;") + char('A' + i) + ";;3.5;;" + QByteArray::number(41 + i) + '\n';
        }
        Import(&TQVBahnImportForm::rb_CSV, file + "//***\n");
    }
    // Imports the course setter's corrected file for D21. Its variants are in any order, and some
    // may be missing.
    void ImportCorrected(int a, int b) {
        const QByteArray family = b % 4 ? "Kurz" : "Neu";
        QByteArray courses, variations, lines;
        for (int i = 0; i < 2 + a % 2; ++i) {
            const int variant = (i + a) % 3;
            const QByteArray name(1, char('K' + variant)),
                control = QByteArray::number(51 + variant + b % 2 * 10);
            variations += "<CourseVariation><Name>" + name + "</Name><CourseControl><ControlCode>" +
                          control + "</ControlCode></CourseControl></CourseVariation>";
            courses += "<Course><Name>" + family + '-' + name + "</Name><CourseFamily>" + family +
                       "</CourseFamily><CourseControl><Control>" + control +
                       "</Control></CourseControl></Course>";
        }
        for (int startNr = 1; startNr <= 6; ++startNr) {
            for (const int leg : {1, 2}) {
                lines += ";;" + QByteArray::number(startNr) + '.' + QByteArray::number(leg) +
                         ";4.1;100;S1;0.300;" + QByteArray::number(51 + (startNr + leg + a) % 2) +
                         ";0.150;F1\n";
            }
        }
        switch (b % 3) {
        case 0:
            return Import(&TQVBahnImportForm::rb_XML,
                          "<CourseData><Course><CourseName>" + family +
                              "</CourseName><ClassShortName>D21</ClassShortName>" + variations +
                              "</Course></CourseData>");
        case 1:
            return Import(&TQVBahnImportForm::rb_XML,
                          "<CourseData iofVersion=\"3.0\"><RaceCourseData>" + courses +
                              "<ClassCourseAssignment><ClassName>D21</ClassName><CourseFamily>" +
                              family +
                              "</CourseFamily></ClassCourseAssignment></RaceCourseData>"
                              "</CourseData>");
        default:
            return Import(&TQVBahnImportForm::rb_OCADTxt, lines);
        }
    }
    // Imports forkings: letters for H21, numbers for D21.
    void ImportVerteilung(int a, int b) {
        QByteArray lines = "QV0020;\n";
        for (int startNr = 1; startNr <= 6; ++startNr) {
            for (int leg = 1; leg <= 3; ++leg) {
                const int variant = (startNr * b + leg + a) % 3;
                lines += ';' + QByteArray::number(startNr) + ";;;;;;;" + QByteArray::number(leg) +
                         ";1;;;;;;;" +
                         (startNr <= 3 ? QByteArray(1, char('A' + variant))
                                       : '#' + QByteArray::number(variant + 1)) +
                         '\n';
            }
        }
        Import(&TQVBahnVerteilungImportForm::rb_CSV, lines, "miBahnVerteilungImport");
    }
    template <class Form>
    void Import(TZNRadioButton* Form::*format, const QByteArray& content,
                const char* command = "miBahnImport") {
        const QString file = folder_.filePath("Bahnen.xml");
        ReplaceFile(file, content);
        InNextDialog([=](TZNForm* form) {
            auto& dialog = dynamic_cast<TOLImportBaseForm&>(*form);
            Click(dynamic_cast<Form&>(*form).*format);
            Click(dialog.fld_Dateiname);
            Press(&dialog, "Ctrl+A", file);
            Click(dialog.btn_OK);
        });
        Choose(command);
    }
    void ReadCard(int a) const {
        const int runner = 1 + a % Wk.Count(TeilnSt::Table);
        if (Wk.Find(TeilnSt::Table, TeilnSt::IdNr, runner) < 0) return; // class now has fewer legs
        TCardTables db(*AktWK());
        TChipSatz card(*AktWK());
        card.ReadFromSIKarte(SimCard(Wk.Value(TeilnSt::Table, runner, TeilnSt::ChipNr).toString() +
                                     " day=0 31=10:20 finish=10:30"));
        ProcessReadCard(db, card, {});
    }

    // --- Printed maps ---

    struct TKarte {
        QString Variante; // letters, or the imported name
        QList<int> Posten;
        QString Strecke; // "D21, Strecke 2"
    };
    // Returns the printed maps by bib number and leg: "3/2".
    static std::map<QString, TKarte> Karten() {
        TTableCursor kats(AktWK()->CreateWKTable(Kat::Table)),
            teams(AktWK()->CreateWKTable(Teiln::Table)),
            runners(AktWK()->CreateWKTable(TeilnSt::Table)),
            bahnen(AktWK()->CreateWKTable(Bahnen::Table)),
            teile(AktWK()->CreateWKTable(BahnTeil::Table));
        const TKatBahnenListe katBahnen = ReadKatBahnen(kats);
        const TBahnDefs defs = ReadBahnDefs(bahnen);
        const QHash<int, TLaeuferKombis> kombis = ReadKombisByTeam(runners);
        TSollPosten posten(teile);
        std::map<QString, TKarte> karten;
        for (; !teams.Eof(); teams.Next()) {
            const TKatBahnen kat = katBahnen.value(teams.FieldByName(Teiln::KatNr).AsInteger());
            const QString startNr = teams.FieldByName(Teiln::StartNr).AsString();
            for (const TLaeuferKombi& runner : kombis[teams.FieldByName(Teiln::IdNr).AsInteger()]) {
                const int bahnNr = kat.BahnNr(runner.LNr);
                const bool isSimple = defs.value(bahnNr).SimpleModus;
                TKarte karte{isSimple ? QString() : runner.Kombi.Var,
                             posten.Of(bahnNr, runner.Kombi),
                             QString("%1, Strecke %2").arg(kat.KatKurz).arg(runner.LNr)};
                if (startNr.isEmpty() || karte.Posten.isEmpty()) continue;
                if (isSimple &&
                    LocateBahnTeil(teile, bahnNr, runner.Kombi.TbNr, runner.Kombi.Var)) {
                    karte.Variante = teile.FieldByName(BahnTeil::ImportVar).AsString();
                }
                karten[startNr + '/' + QString::number(runner.LNr)] = karte;
            }
        }
        return karten;
    }
    // Returns a runner who has another map now, although no message named him. Variants without
    // names are compared by their controls. If no map has the former controls any more, the variant
    // itself was changed, which is no fault.
    static QString FalscheKarte(const std::map<QString, TKarte>& before, const QString& told) {
        const std::map<QString, TKarte> now = Karten();
        for (const auto& [runner, karte] : before) {
            const auto its = now.find(runner);
            const bool isMoved =
                karte.Variante.isEmpty() &&
                std::ranges::none_of(now | std::views::values, [&](const TKarte& each) {
                    return each.Posten == karte.Posten;
                });
            const bool isSame =
                its != now.end() &&
                (its->second.Posten == karte.Posten || isMoved ||
                 (its->second.Variante == karte.Variante && !karte.Variante.isEmpty()));
            const QRegularExpression named("\\b" + runner + "\\b");
            if (!isSame && !told.contains(named) && !told.contains(karte.Strecke + ':')) {
                return runner + " has another map";
            }
        }
        return {};
    }

    // --- The walk ---

    // Runs the steps. Returns the first change that no message names, or an empty text.
    QString Walk(const std::vector<TStep>& steps) {
        Stop();
        Copy(Kept, Verz);
        Start();
        for (const TStep& step : steps) {
            TKeys before;
            for (const TInconsistency& each : Now()) before.insert(each.Key);
            const std::map<QString, TKarte> karten = Karten();
            ShownBoxes();
            Run(step);
            Settle();
            const QString told = ShownBoxes().join('\n') + CloseWindows();
            if (step.Command < 3 || step.Command > 5) continue; // not an import
            for (const TInconsistency& each : Now()) {
                if (before.contains(each.Key) || told.contains(each.Text())) continue;
                return step.Text() + each.Text() + "\ntold: " + told;
            }
            const QString falsch = FalscheKarte(karten, told);
            if (!falsch.isEmpty()) return step.Text() + falsch + "\ntold: " + told;
        }
        return {};
    }
    static std::vector<TInconsistency> Now() {
        return FindInconsistencies(ReadWKSnapshot(*AktWK()));
    }
    // Closes all windows and returns the texts of their protocols.
    QString CloseWindows() {
        QString protocols;
        for (QPointer<QWidget> form : Main->FindOpenForms()) {
            if (const auto* run = dynamic_cast<const TOLRptImportBaseForm*>(form.data())) {
                for (const auto& line : run->ReportWriter.ZeilenListe) {
                    protocols += '\n' + line.Zeilentext;
                }
            }
            FreeForm(form);
        }
        Settle();
        return protocols;
    }
    QString Shrink(std::vector<TStep>& steps, QString fault) {
        for (std::size_t i = 0; i < steps.size();) {
            std::vector<TStep> fewer = steps;
            fewer.erase(fewer.begin() + static_cast<long>(i));
            if (const QString still = Walk(fewer); !still.isEmpty()) {
                steps = fewer;
                fault = still;
            } else {
                ++i;
            }
        }
        return fault;
    }

    QTemporaryDir folder_;
    const QString Kept = folder_.filePath("Kept");
};

TEST_F(FittingWalk, ImportsReportNewInconsistencies) {
    constexpr int Steps = 8;
    WindowsDetail::Modals::Instance().IsPatient = true;
    WindowsDetail::Modals::Instance().Unexpected = Agree;
    const int walks = std::max(3, qEnvironmentVariableIntValue("QV_WALKS"));
    for (int seed = 1; seed <= walks; ++seed) {
        std::mt19937 random(seed);
        std::vector<TStep> steps(Steps);
        for (TStep& step : steps) {
            step = {int(random() % Commands), int(random() % 50), int(random() % 50)};
        }
        QString fault = Walk(steps);
        if (fault.isEmpty()) continue;
        fault = Shrink(steps, fault);
        QString walk;
        for (const auto& [command, a, b] : steps) {
            walk += QString("{%1, %2, %3}, ").arg(command).arg(a).arg(b);
        }
        ADD_FAILURE() << "seed " << seed << ": " << walk.toStdString() << '\n'
                      << fault.toStdString();
    }
}

} // namespace
