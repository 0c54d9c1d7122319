// Base classes for tests of start lists. StartTest has a competition. BoardTest also opens a window
// with a board: a table that has a column for each start time and shows in it the classes that
// start then.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "startlists/board/BoardForm.h"
#include "support/data/Competition.h"
#include "support/framework/Dragging.h"

#include <gmock/gmock.h>

class StartTest : public testing::Test {
protected:
    // Adds a class that starts at 10:00 by default.
    int AddKat(const QString& kurz, const Competition::TValues& values = {}) {
        Competition::TValues all{{Kat::KatKurz, kurz},
                                 {Kat::KatLang, kurz + " lang"},
                                 {Kat::AnzL, 2},
                                 {Kat::StartZ1, 0}};
        all.insert(all.end(), values.begin(), values.end());
        return wk.Add(Kat::Table, all);
    }
    // Adds a team for each word: its bib number or "-". A "v" after it makes the place vacant, "z"
    // adds a finish time, "/2" sets the block. The teams are called "Altdorf a", "Altdorf b" …
    std::vector<int> AddTeams(int katNr, const QString& teams) {
        if (wk.Count(Club::Table) == 0) wk.Add(Club::Table, {{Club::Ort, "Altdorf"}});
        std::vector<int> idNrs;
        for (const QString& word : teams.split(' ', Qt::SkipEmptyParts)) {
            const int nr = word.section('/', 0, 0).remove('v').remove('z').toInt();
            const QVariant block = word.contains('/') ? word.section('/', 1).toInt() : QVariant();
            idNrs.push_back(
                wk.Add(Teiln::Table, {{Teiln::KatNr, katNr},
                                      {Teiln::ClubNr, word.contains('v') ? VakantClubNr : 1},
                                      {Teiln::StBez, QString(QChar('a' + int(idNrs.size())))},
                                      {Teiln::StartNr, nr > 0 ? nr : QVariant()},
                                      {Teiln::StBlock, block},
                                      {Teiln::Ziel(1), word.contains('z') ? 500 : Zeit::Keine}}));
        }
        return idNrs;
    }
    // Returns the teams' bib numbers in the order in which the teams were added: "3 1 2v -". "v"
    // marks a vacant place, "-" a missing number.
    QString Numbers(int katNr) const {
        TKarteiTable teams = wk.Table(Teiln::Table);
        QStringList words;
        for (teams.Open(); !teams.Eof(); teams.Next()) {
            if (teams.FieldByName(Teiln::KatNr).AsInteger() != katNr) continue;
            const TField& nr = teams.FieldByName(Teiln::StartNr);
            const bool isVakant = teams.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
            words += (nr.IsNull() ? "-" : nr.AsString()) + (isVakant ? "v" : "");
        }
        return words.join(' ');
    }
    QString SortedNumbers(int katNr) const {
        QStringList words = Numbers(katNr).split(' ');
        std::ranges::sort(words, {}, [](QString word) { return word.remove('v').toInt(); });
        return words.join(' ');
    }
    QVariant KatValue(int katNr, const QString& field) const {
        return wk.Value(Kat::Table, katNr, field);
    }

    Competition wk = Competition::With();
};

// Records the reports that a board opens.
class TBoardMainForm : public TGuarded<QWidget> {
public:
    std::vector<int> Reports;

protected:
    void HandleMessage(TZNMessage& message) override {
        if (const auto* open = message.As<TOpenReportMsg>()) Reports.push_back(open->Code);
    }
};

template <class Form, int Code>
class BoardTest : public StartTest {
protected:
    BoardTest() {
        InstallZNStyle();
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
        QFile::remove(GetFormIniDateiName(Code));
        SetMainForm(&Main);
        Main.resize(1200, 800);
        Main.show();
    }
    ~BoardTest() override {
        FreeForm(window);
        Settle();
    }

    void Open() {
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        window->activateWindow();
        Settle();
    }
    void Close() {
        EXPECT_TRUE(window->close());
        Settle();
    }

    // Returns each column with its cells: "10:00:00 (5): H21 (3), D21 (2)".
    QStringList Columns() const {
        QStringList texts;
        for (const TZNGridColumn* column : window->tvOrg->VisibleColumns()) {
            QStringList cells = Cells(*window->tvOrg, *column);
            cells.removeAll("");
            texts += column->Caption() + ": " + cells.join(", ");
        }
        return texts;
    }
    static QStringList Cells(const TZNGridView& view, const TZNGridColumn& column) {
        QStringList texts;
        for (int row = 0; row < view.RowCount(); ++row) {
            texts += view.DisplayText(view.RecordAt(row), column);
        }
        return texts;
    }
    QStringList Marks() const {
        QStringList texts;
        for (QObject* child : window->template findChildren<QObject*>()) {
            const auto* mark = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (mark && mark->isVisible()) texts += mark->LastFehlertext;
        }
        return texts;
    }

    void ClickCell(TZNGridView* view, int row, int column = 0) {
        window->activateWindow();
        Settle();
        ClickAt(view, view->mapFromGlobal(CellPlace(*view, row, column)));
    }
    // Replaces the text of the edit.
    template <class... Keys>
    void Type(QWidget* edit, const Keys&... keys) {
        Click(edit);
        Press(window, "Ctrl+A", keys...);
    }

    TBoardMainForm Main;
    QPointer<Form> window;
};
