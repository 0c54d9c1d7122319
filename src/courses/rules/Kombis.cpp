#include "courses/rules/Kombis.h"

#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/ZNML.h"
#include "framework/work/EingabeCheck.h"

#include <set>

namespace {

constexpr QChar SimpleMark = u'#';

QString FormatSimpleKombi(int tbNr) {
    return SimpleMark + QString::number(tbNr);
}

int ParseSimpleKombi(const QString& text) {
    return text.startsWith(SimpleMark) ? text.mid(1).section(' ', 0, 0).toInt() : 0;
}

QString MLTextAndValue(const char* text, const QString& value) {
    return MLText(text) + ' ' + value;
}

// Returns the legs with the same course as the leg `index`, including that one. Counts legs from 0.
QList<int> LegIndexesOnSameBahn(const QList<TBahnDef>& bahnen, int index) {
    QList<int> group;
    for (int i = 0; i < bahnen.size(); ++i) {
        if (bahnen[i].BahnNr == bahnen[index].BahnNr) group += i;
    }
    return group;
}

bool HasEachVarianteOnce(const QStringList& texts, const QList<int>& legIndexes,
                         const TBahnDef& bahn) {
    const qsizetype count = bahn.HasSingleKombi() ? 1 : legIndexes.size();
    for (int part = 0; part < bahn.AnzTb; ++part) {
        if (bahn.UnforkedTeile.contains(part + 1)) continue;
        QString letters;
        for (const int i : legIndexes) letters += texts.value(i).mid(part, 1);
        for (int var = 1; var <= count; ++var) {
            if (!letters.contains(VarName(var))) return false;
        }
    }
    return true;
}

} // namespace

// --- Reading and writing ---

QString FormatKombi(const TKombi& kombi) {
    const bool isSimple = kombi.Var == VarName(1) && kombi.TbNr != TKombi::NoTbNr;
    return isSimple ? FormatSimpleKombi(kombi.TbNr) : kombi.Var;
}

QString FormatKombi(const TKombi& kombi, const TBahnDef& bahn) {
    if (bahn.HasSingleKombi())
        return bahn.SimpleModus ? FormatSimpleKombi(1) : VarName(1).repeated(bahn.AnzTb);
    if (!bahn.SimpleModus) return kombi.Var;
    return kombi.TbNr == TKombi::NoTbNr ? QString() : FormatSimpleKombi(kombi.TbNr);
}

QString TbNrOrLettersText(const TKombi& kombi) {
    return FormatKombi(kombi, {.SimpleModus = kombi.TbNr != TKombi::NoTbNr});
}

TKombi ParseValidKombi(const QString& validText) {
    if (!validText.startsWith(SimpleMark)) return {validText};
    return {VarName(1), std::max(1, ParseSimpleKombi(validText))};
}

QString NormalizeKombi(const QString& text, const TBahnDef& bahn) {
    const QString typed = text.trimmed().toUpper();
    if (typed.isEmpty() || !bahn.SimpleModus) return typed;
    const QString marked = typed.startsWith(SimpleMark) ? typed : SimpleMark + typed;
    return ParseSimpleKombi(marked) > 0 ? FormatSimpleKombi(ParseSimpleKombi(marked)) : marked;
}

QString GetKombiFehler(const QString& text, const TBahnDef& bahn) {
    if (bahn.SimpleModus) {
        const int number = ParseSimpleKombi(text);
        if (number < 1) return MLText("Erlaubtes Format: #<Zahl>");
        if (number <= bahn.AnzVar) return {};
        return MLTextAndValue("Max. erlaubte Nummer:", QString::number(bahn.AnzVar));
    }
    if (text.size() != bahn.AnzTb) {
        return MLTextAndValue("Anzahl Teilbahnen dieser Bahn:", QString::number(bahn.AnzTb));
    }
    const auto exists = [&](QChar var) {
        return var >= u'A' && var.unicode() - u'A' < bahn.AnzVar;
    };
    if (std::ranges::all_of(text, exists)) return {};
    return MLTextAndValue("Erlaubte Varianten:", VarName(1) + " - " + VarName(bahn.AnzVar));
}

QString GetBeispielKombi(const QList<TBahnDef>& bahnen, int leg) {
    const TBahnDef& bahn = bahnen[leg - 1];
    if (bahn.AnzTb <= 0 || bahn.AnzVar <= 0) return {};
    const auto position = static_cast<int>(LegIndexesOnSameBahn(bahnen, leg - 1).indexOf(leg - 1));
    if (bahn.SimpleModus) return FormatSimpleKombi(position % bahn.AnzVar + 1);
    QString text;
    for (int part = 0; part < bahn.AnzTb; ++part) {
        text += VarName(bahn.AnzVar - (position + part) % bahn.AnzVar);
    }
    return text;
}

// --- Forking ---

int FindWronglyForkedLeg(const QStringList& texts, const QList<TBahnDef>& bahnen) {
    for (int i = 0; i < bahnen.size(); ++i) {
        if (bahnen[i].SimpleModus) continue;
        if (!HasEachVarianteOnce(texts, LegIndexesOnSameBahn(bahnen, i), bahnen[i])) return i + 1;
    }
    return 0;
}

QString KombiField(int leg) {
    return "Var" + QString::number(leg);
}

void CheckAndConfirmKombis(IEingabeCheck& check, const QStringList& texts,
                           const QList<TBahnDef>& bahnen) {
    if (texts.join("").isEmpty()) return;
    for (int i = 0; i < texts.size(); ++i) {
        if (texts[i].isEmpty()) check.SetFehler(KombiField(i + 1), "Eingabe fehlt");
        if (texts.first().isEmpty()) break;
    }
    check.CheckFehler();

    for (int i = 0; i < texts.size(); ++i) {
        const QString fehler = GetKombiFehler(texts[i], bahnen[i]);
        if (!fehler.isEmpty()) check.SetFehler(KombiField(i + 1), fehler);
    }
    check.CheckFehler();

    const int leg = FindWronglyForkedLeg(texts, bahnen);
    if (leg == 0 ||
        check.Confirm({}, MLText(WrongForking) + '\n' + MLText("Trotzdem speichern?"))) {
        return;
    }
    check.SetFehler(KombiField(leg), WrongForking);
    check.CheckFehler();
}

TKombiStatus PruefeTeam(const TLaeuferKombis& laeufer, const TKatBahnen* kat,
                        const TBahnDefs& bahnen) {
    QStringList texts(kat ? kat->AnzL() : 0, QString());
    for (const TLaeuferKombi& runner : laeufer) {
        if (runner.MapNr != 1) continue;
        const TBahnDef bahn = kat ? bahnen.value(kat->BahnNr(runner.Leg())) : TBahnDef();
        const QString text = FormatKombi(runner.Kombi, bahn);
        if (text.isEmpty()) return ksMissing;
        if (runner.Leg() >= 1 && runner.Leg() <= texts.size()) {
            texts[runner.Leg() - 1] =
                bahn.HasSingleKombi() ? text : TbNrOrLettersText(runner.Kombi);
        }
    }
    if (!kat) return ksInconsistent;

    const QList<TBahnDef> legs = kat->Bahnen(bahnen);
    for (int i = 0; i < legs.size(); ++i) {
        if (!bahnen.contains(kat->BahnNr(i + 1))) return ksInconsistent;
        if (!GetKombiFehler(texts[i], legs[i]).isEmpty()) return ksWrong;
        if (legs[i].SimpleModus) continue;
        const QList<int> group = LegIndexesOnSameBahn(legs, i);
        if (group.size() != legs[i].AnzVar && !legs[i].HasSingleKombi()) return ksWrong;
        if (!HasEachVarianteOnce(texts, group, legs[i])) return ksWrong;
    }
    const auto isForked = [](const TBahnDef& bahn) {
        return bahn.SimpleModus && !bahn.HasSingleKombi();
    };
    return std::ranges::any_of(legs, isForked) ? ksSimple : ksOK;
}

QString GetKombiStatusText(TKombiStatus status) {
    static constexpr std::pair<const char*, const char*> texts[]{
        {"", "OK"},
        {"!!! ", "Strecken im Einfach-Modus muessen manuell geprueft werden"},
        {"--- ", "Eingabe fehlt"},
        {"--- ", "Datenbank inkonsistent"},
        {"*** ", WrongForking},
    };
    return texts[status].first + MLText(texts[status].second);
}

bool HasAvoidableDuplicateVarianten(const TLaeuferKombis& laeufer, const TKatBahnen& kat,
                                    const TBahnDefs& bahnen) {
    std::set<std::pair<int, int>> usedVarianten; // pairs of course and variant
    return std::ranges::any_of(laeufer, [&](const TLaeuferKombi& runner) {
        const int bahnNr = kat.BahnNr(runner.Leg()), tbNr = runner.Kombi.TbNr;
        const TBahnDef bahn = bahnen.value(bahnNr);
        const bool isForked = bahn.SimpleModus && kat.LegsOn(bahnNr).size() <= bahn.AnzVar;
        return runner.MapNr == 1 && isForked && tbNr > 0 &&
               !usedVarianten.emplace(bahnNr, tbNr).second;
    });
}
