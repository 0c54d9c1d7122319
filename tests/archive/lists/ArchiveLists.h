// A small archive with records of all types, and its lists.
#pragma once

#include "entries/reports/EntryReports.h"
#include "support/archive/Archive.h"
#include "support/reports/ExportList.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

// Base for tests of the archive's lists. The members are initialised in the order of their
// declaration, and later ones use the ids of earlier ones, so addresses must stay before clubs,
// and clubs and classes before runners.
class ArchiveLists : public EntryReportTest {
protected:
    const Archive Archiv{WK, "Kader"};

    // The semicolon in the street would split a column if the export didn't quote it.
    const int Anna = Archiv.Add("ArAdress", {{"Name", "Meier"},
                                             {"Vorname", "Anna"},
                                             {"PLZ", "8050"},
                                             {"Ort", "Chur"},
                                             {"Strasse", "Seeweg 3; links"}});
    // Has no first name, and belongs both to Altdorf as third address and to Zeller.
    const int Jan = Archiv.Add("ArAdress", {{"Name", "Huber"}, {"PLZ", "12345"}, {"Ort", "Zug"}});

    // Altdorf has no second address, Cham has no runners.
    const int Altdorf =
        Archiv.AddClub("Altdorf", "OLG",
                       {{"Nat", "SUI"}, {"Num1", 0}, {"AdressIdNr1", Anna}, {"AdressIdNr3", Jan}});
    const int Bern = Archiv.AddClub("Bern", "", {{"Region", "Mittelland"}});
    const int Cham = Archiv.AddClub("Cham");

    const int Jugend = Archiv.Add("ArKatTyp", {{"Name", "Jugend"}});
    // An age from 0 is a value and must be shown, unlike the missing ages of the next class.
    const int H18 = Archiv.AddKat("H18", {{"KatLang", "Herren 18"},
                                          {"KatTyp1", Jugend},
                                          {"AlterVon", 0},
                                          {"AlterBis", 18},
                                          {"Startgeld2", 5.5}});
    // The type 7 doesn't exist, and the empty Maennlich stands for a mixed class.
    const int Offen = Archiv.AddKat(
        "OK", {{"KatLang", "Offen"}, {"Maennlich", {}}, {"KatDoResult", false}, {"KatTyp1", 7}});

    // Zeros in ChipNrDaze and Rang are stored values here, while other runners leave these fields
    // unset.
    const int Zeller = Archiv.AddRunner("Zeller", "Kim",
                                        {{"ClubNr", Altdorf},
                                         {"KatNr", Offen},
                                         {"ChipNr", 200},
                                         {"ChipNrDaze", 0},
                                         {"Jgg", 2007},
                                         {"Maennlich", false},
                                         {"Rang", 0},
                                         {"RangPunkte", 1234.5},
                                         {"MietChip", true},
                                         {"DBIdNr", "K7"},
                                         {"AdressIdNr", Jan}});
    // Has no club, and an address id of 0 instead of an empty one.
    const int Moser = Archiv.AddRunner("Moser", "Urs", {{"KatNr", H18}, {"AdressIdNr", 0}});
    // Begins with a small letter, so sorting by character codes would put this runner last.
    const int Amrein = Archiv.AddRunner("amrein", "Toni",
                                        {{"ClubNr", Altdorf}, {"KatNr", Offen}, {"ChipNr", 300}});
    // Has a club but no class.
    const int Keller = Archiv.AddRunner("Keller", "Eva", {{"ClubNr", Bern}});
    const int Bucher =
        Archiv.AddRunner("Bucher", "Leo", {{"ClubNr", Altdorf}, {"KatNr", H18}, {"ChipNr", 100}});

    // Exports the list and returns the file's text.
    QString ExportFile(TExportTyp typ) {
        ExportList(*window, nullptr, typ,
                   out_.filePath(typ == TExportTyp::CSV ? "list.csv" : "list.xml"));
        return Exported();
    }
    QString Exported() const {
        // Takes the name from the window, so it also reads an export that wasn't started by
        // ExportFile.
        QFile file(window->LastExportDateiName);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        // Latin-1 turns each byte into one character, so reading can't fail, but an umlaut in
        // UTF-8 would appear as two characters.
        return QString::fromLatin1(file.readAll());
    }
    // Returns the lines. All must have as many columns as the header.
    QStringList ExportCSV() {
        const QStringList lines = ExportFile(TExportTyp::CSV).split("\r\n", Qt::SkipEmptyParts);
        // ReadColumns has to be used for counting, since a plain split would also cut at
        // semicolons inside quoted texts.
        for (const QString& line : lines) {
            EXPECT_EQ(ReadColumns(line).size(), ReadColumns(lines[0]).size()) << line.toStdString();
        }
        return lines;
    }

private:
    // Is removed with its files when the test ends.
    QTemporaryDir out_;
};
