// Formats, parses and checks forkings.
//
// On a forked course, a forking has a letter for each part: "ABA". In simple mode, where
// variants are whole courses, it is "#" and the variant's number, possibly with its imported name:
// "#2 K12". An empty text means no forking. Lists have an entry for each leg of a team.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

class IEingabeCheck;

// --- Reading and writing ---

QString FormatKombi(const TKombi& kombi); // without the imported name
// Returns the runner's forking as letters or number, or an empty text if he has none. If the course
// has only one forking, every runner has it.
QString FormatKombi(const TKombi& kombi, const TBahnDef& bahn);
// Returns the number of the runner's variant or, if there is none, the letters of his forking.
QString TbNrOrLettersText(const TKombi& kombi);
TKombi ParseValidKombi(const QString& validText);
// Brings typed text into its stored form: "ab" becomes "AB"; in simple mode "2" and "#2 K12" become
// "#2".
QString NormalizeKombi(const QString& text, const TBahnDef& bahn);

// Returns why the course doesn't have this forking, translated; empty if it has.
QString GetKombiFehler(const QString& text, const TBahnDef& bahn);

// Returns an example of a forking for the leg, empty if the leg has no course. Legs with the same
// course get different examples.
QString GetBeispielKombi(const QList<TBahnDef>& bahnen, int leg);

// --- Forking ---

// German, not translated
inline constexpr char WrongForking[] = "Varianten fehlen oder kommen doppelt vor";

// Returns the first leg with a wrongly forked course, or 0. If n legs of a team have the same
// course, each of the first n variants of a part must occur once. Not checked in simple mode.
int FindWronglyForkedLeg(const QStringList& texts, const QList<TBahnDef>& bahnen);

// Marks errors at the fields KombiField(leg), and asks before storing a wrong forking.
void CheckAndConfirmKombis(IEingabeCheck& check, const QStringList& texts,
                           const QList<TBahnDef>& bahnen);
QString KombiField(int leg); // "Var1"

// The result of PruefeTeam(), which requires that a team runs all variants.
enum TKombiStatus {
    ksOK,
    ksSimple,       // no error found, but forks in simple mode can't be checked
    ksMissing,      // a runner has no forking
    ksInconsistent, // the team's class or a course doesn't exist
    ksWrong,        // variants are missing, repeated or don't exist
};
// Checks the forkings of the first runner of each leg. `kat` is nullptr if the team's class
// doesn't exist.
TKombiStatus PruefeTeam(const TLaeuferKombis& laeufer, const TKatBahnen* kat,
                        const TBahnDefs& bahnen);
QString GetKombiStatusText(TKombiStatus status); // translated, after a mark such as "***"
// Returns whether two legs have the same variant of a course in simple mode, although there are
// enough for all legs.
bool HasAvoidableDuplicateVarianten(const TLaeuferKombis& laeufer, const TKatBahnen& kat,
                                    const TBahnDefs& bahnen);
