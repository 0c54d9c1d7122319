// The kinds of result lists, with the report codes by which the menu opens them.
#pragma once

enum TErgContent {
    eiStaffeln,       // teams with their runners
    eiZwischenzeiten, // teams with each runner's split times
    eiStrecken,       // each leg as a ranking of its own
    eiPresse,         // the teams with a place, as running text
};

struct TErgListe {
    int Code;
    const char* Titel; // German, for MLText
    TErgContent Content = eiStaffeln;
    bool IsProvisional = false; // shows when it was built, and only teams with a result
};

namespace ErgCode {
constexpr int KatVorl = 5500001, Kat = 5500003, KatSplit = 5500004, KatSieger = 5500006;
constexpr int KatStrecken = 5500008;
constexpr int BahnenVorl = 5500011, Bahnen = 5500013, BahnenSplit = 5500014;
constexpr int BahnenSieger = 5500016, BahnenStrecken = 5500017;
constexpr int Clubs = 5500021, ClubsSplit = 5500022, ClubsPresse = 5500026;
constexpr int Nationen = 5500024, NationenPresse = 5500027;
constexpr int Regionen = 5500025, RegionenPresse = 5500028;
constexpr int Teiln = 5500031, TeilnSplit = 5500032;
constexpr int Live = 5530001;
} // namespace ErgCode

constexpr TErgListe ErgListen[]{
    {ErgCode::KatVorl, "Vorlaeufiges Ergebnis nach Kategorien", eiStaffeln, true},
    {ErgCode::Kat, "Ergebnis nach Kategorien"},
    {ErgCode::KatSplit, "Zwischenzeiten nach Kategorien", eiZwischenzeiten},
    {ErgCode::KatSieger, "Liste der Sieger"},
    {ErgCode::KatStrecken, "Einzel-Strecken nach Kategorien", eiStrecken},
    {ErgCode::BahnenVorl, "Vorlaeufiges Ergebnis nach Bahnen", eiStaffeln, true},
    {ErgCode::Bahnen, "Ergebnis nach Bahnen"},
    {ErgCode::BahnenSplit, "Zwischenzeiten nach Bahnen", eiZwischenzeiten},
    {ErgCode::BahnenSieger, "Liste der Sieger (Bahnen)"},
    {ErgCode::BahnenStrecken, "Einzel-Strecken nach Bahnen", eiStrecken},
    {ErgCode::Clubs, "Ergebnis nach Vereinen"},
    {ErgCode::ClubsSplit, "Zwischenzeiten nach Vereinen", eiZwischenzeiten},
    {ErgCode::ClubsPresse, "Presse-Ergebnis nach Vereinen", eiPresse},
    {ErgCode::Nationen, "Ergebnis nach Nationen"},
    {ErgCode::NationenPresse, "Presse-Ergebnis nach Nationen", eiPresse},
    {ErgCode::Regionen, "Ergebnis nach Regionen"},
    {ErgCode::RegionenPresse, "Presse-Ergebnis nach Regionen", eiPresse},
    {ErgCode::Teiln, "Ergebnis - Staffeln einzeln"},
    {ErgCode::TeilnSplit, "Zwischenzeiten - Staffeln einzeln", eiZwischenzeiten},
    {ErgCode::Live, "Live-Ergebnisse", eiStaffeln, true},
};
