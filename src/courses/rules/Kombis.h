// A combination as it is shown, typed, exported and imported, and the rules of forking.
//
// On a normal course it has a letter for each part, "ABA"; in simple mode it is "#" and the number
// of a variant, which a blank and its imported name may follow. An empty text is none. Lists of
// texts and of courses have an entry for each leg of a team; see TKatBahnen::Bahnen.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

class IEingabeCheck;

// --- Reading and writing ---

QString KombiToText(const TKombi& kombi); // without the imported name
// Only what counts on that course; empty when the runner has nothing of its kind. On a course
// without forks everybody runs the only one.
QString KombiToText(const TKombi& kombi, const TBahnDef& bahn);
QString KombiTextForCheck(const TKombi& kombi); // with a card: a number counts before letters
TKombi TextToKombi(const QString& text);     // of one that was checked
// As people type it: "ab" is "AB"; in simple mode "2" and "#2 K12" are "#2".
QString NormalizeKombi(const QString& text, const TBahnDef& bahn);

// Why the course has no such combination, translated; empty when it has.
QString GetKombiFehler(const QString& text, const TBahnDef& bahn);

// One that keeps the rule together with those of the other legs. Empty without a course.
QString GetBeispielKombi(const QList<TBahnDef>& bahnen, int leg);

// --- Forking ---

inline constexpr char WrongForking[] = "Varianten fehlen oder kommen doppelt vor"; // native

// The legs that a team runs on one normal course have, at each part that is forked, its first
// variants once each.
// Returns the first leg of a course where they don't, else 0.
int FindWrongForking(const QStringList& texts, const QList<TBahnDef>& bahnen);

// Before a team's combinations are stored. Marks the fields KombiField(leg).
void CheckKombis(IEingabeCheck& check, const QStringList& texts, const QList<TBahnDef>& bahnen);
QString KombiField(int leg); // "Var1"

// Stricter than what may be stored: a team has to run all variants of its courses.
enum TKombiStatus {
    ksOK,
    ksSimple,       // OK as far as can be told: it has forks in simple mode
    ksMissing,      // a runner has none
    ksInconsistent, // its class or a course isn't there
    ksWrong,        // variants are missing, repeated or don't exist
};
// Without a class: null. Of several who run a leg only the first one counts.
TKombiStatus PruefeTeam(const TLaeuferKombis& laeufer, const TKatBahnen* kat,
                        const TBahnDefs& bahnen);
QString GetKombiStatusText(TKombiStatus urteil); // translated, with its mark
// Two legs have the same variant of a course in simple mode that has one for each of them.
bool HasDuplicateVarianten(const TLaeuferKombis& laeufer, const TKatBahnen& kat,
                           const TBahnDefs& bahnen);
