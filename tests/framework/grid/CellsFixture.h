// A window with a grid of runners that has a column of each type.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/grid/GridEditors.h"
#include "framework/grid/GridLookup.h"
#include "framework/grid/ZNDXIntegerEdit.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "framework/grid/ZNGrid.h"
#include "platform/system/System.h"
#include "support/framework/Windows.h"
#include "tables/memory/MemTable.h"

class Cells : public testing::Test {
protected:
    TMemTable Clubs{"Club", {{"ClubNr", ftInteger}, {"Ort", ftString, 24}, {"Abk", ftString, 5}}};
    TMemTable Runners{"TeilnSt",
                      {{"IdNr", ftInteger},
                       {"Name", ftString, 12},
                       {"Jgg", ftInteger},
                       {"Start", ftInteger},
                       {"Startgeld", ftCurrency},
                       {"Datum", ftDateTime},
                       {"MietChip", ftBoolean},
                       {"Maennlich", ftBoolean},
                       {"ClubNr", ftInteger},
                       {"Notiz", ftMemo}}};
    QWidget Window;
    TZNGrid* ClubListe = Named("ClubListe", new TZNGrid(&Window));
    TZNGridView* tvClubListe = ClubListe->AddView("tvClubListe");
    TZNGrid* Grid = new TZNGrid(&Window);
    TZNGridView* View = Grid->AddView("tvTeilnSt");

    void SetUp() override {
        InstallZNStyle();
        SetUserLocaleForTests({.DecimalSeparator = ",",
                               .ThousandSeparator = ".",
                               .ShortDateFormat = "dd.MM.yyyy",
                               .ShortTimeFormat = "HH:mm",
                               .CurrencyString = "EUR",
                               .CurrencyFormat = 3,
                               .CurrencyDecimals = 2,
                               .Language = 1031});
        Fill(Clubs, {{7, "Zweibergen", "ZB"},
                     {3, "Altdorf", "OLA"},
                     {4, "Altdorf", "TSV"},
                     {5, "Altenau", "AN"}});
        const QDateTime day(QDate(2024, 5, 9), QTime(8, 30));
        Fill(Runners, {{1, "Meier", 1984, 372300, 1234.5, day, true, false, 3, "Zeile 1\nZeile 2"},
                       {2, "Gründelhofer", {}, Zeit::Keine, {}, {}, {}, true, {}, {}},
                       {3, "Söhne", 2001, 60000, 12, {}, false, {}, 99, {}}});

        tvClubListe->AddColumns({{"ClubNr", "Nr", 50}, {"Ort", "Verein", 140}, {"Abk", "", 60}});
        tvClubListe->Column("Ort").SetSortOrder(soAscending);
        tvClubListe->Column("Ort").OnGetDisplayText = [this](TGridRecord club, QString& text) {
            text += ", " + tvClubListe->Value(club, "Abk").toString();
        };
        tvClubListe->SetDataSet(&Clubs);

        View->AddColumns({{"IdNr", "Nr", 40},
                          {"Name", "Nachname", 90},
                          {"Jgg", "", 50},
                          {"Start", "", 70},
                          {"Startgeld", "", 80},
                          {"Datum", "", 110},
                          {"MietChip", "Gemietet", 60},
                          {"Maennlich", "Geschlecht", 90},
                          {"ClubNr", "Verein", 130},
                          {"Notiz", "", 100},
                          {"Posten", "Postens", 80},
                          {"Mehr", "", 30}});
        View->Column("Start").SetProperties<TZNDXWKZeitEditProperties>();
        View->Column("Maennlich")
            .SetProperties<TGridListProperties>()
            .SetItems({{true, "Männlich"}, {false, "Weiblich"}});
        View->Column("ClubNr").SetProperties<TGridLookupProperties>().SetList(*tvClubListe,
                                                                              "ClubNr", "Ort");
        View->Column("Posten").SetProperties<TGridButtonProperties>().ButtonWidth = 15;
        View->Column("Posten").OnGetDisplayText = [](TGridRecord, QString& text) {
            text = "31, 45, 102, 33, 100";
        };
        View->Column("Mehr").SetProperties<TGridButtonProperties>();
        View->SetDataSet(&Runners);
        Grid->AddLevel("lvTeilnSt", "", View);
        Grid->resize(960, 160);
        Window.resize(960, 160);
        Window.show();
        Window.activateWindow();
        Grid->setFocus();
        Settle();
    }

    static void Fill(TMemTable& table, const std::vector<QVariantList>& records) {
        table.Open();
        for (const QVariantList& record : records) {
            table.Append();
            for (int i = 0; i < record.size(); ++i) table.Fields(i).SetValue(record[i]);
            table.Post();
        }
        table.First();
    }

    void ClickCell(int row, const QString& column) {
        const QRect cell = View->CellRect(View->RecordAt(row), View->Column(column));
        ASSERT_FALSE(cell.isEmpty());
        ClickIn(View, cell.center());
    }
    void ClickIn(QWidget* site, QPoint place) {
        QWidget* at = site->childAt(place);
        ClickAt(at, at->mapFrom(site, place));
    }

    // Types in the cell, presses Enter and returns the record's value.
    template <class... Keys>
    QVariant Type(int row, const QString& column, const Keys&... keys) {
        ClickCell(row, column);
        Press(&Window, keys..., "Enter");
        return Value(row, column);
    }
    QVariant Value(int row, const QString& column) {
        return View->Value(View->RecordAt(row), column);
    }
    QString Text(int row, const QString& column) {
        return View->DisplayText(View->RecordAt(row), View->Column(column));
    }

    QLineEdit* Edit() {
        return View->Editor() ? dynamic_cast<QLineEdit*>(View->Editor()->Widget()) : nullptr;
    }
    template <class Properties>
    Properties& Of(const QString& column) {
        return dynamic_cast<Properties&>(View->Column(column).Properties());
    }
};
