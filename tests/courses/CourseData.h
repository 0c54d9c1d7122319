// Adds courses and teams to a fixture's competition.
#pragma once

#include "data/rules/courses/BahnKombi.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "support/data/Competition.h"

#include <gmock/gmock.h>

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

MATCHER_P(Says, begin, "") {
    return arg.startsWith(begin);
}

class CourseData {
protected:
    ~CourseData() = default;
    virtual const Competition& Wettkampf() const = 0;

    void AddPosten(const QList<int>& codes, int typ = 0) {
        for (const int code : codes) {
            Wettkampf().Add("PosBes",
                            {{"CodeNr", code}, {"PTyp", typ}, {"PBes", QString("P%1").arg(code)}});
        }
    }
    // Without parts, the course is in simple mode.
    int AddBahn(const QString& bez, int anzTb, int anzVar) {
        const int bahnNr = Wettkampf().Add("Bahnen", {{"Bez", bez},
                                                      {"SimpleModus", anzTb == 0},
                                                      {"AnzTb", std::max(anzTb, 1)},
                                                      {"AnzVar", anzVar}});
        TKarteiTable bahnen = Wettkampf().Table("Bahnen"), teile = Wettkampf().Table("BahnTeil");
        bahnen.Open();
        teile.Open();
        bahnen.Locate("BahnNr", bahnNr);
        FilterAndAdjustBahnTeile(bahnen, teile, std::max(anzTb, 1), anzVar);
        return bahnNr;
    }
    // By default, the part ("2B") is 1.5 km long.
    void SetTeil(int bahnNr, const QString& teil, const QList<int>& posten,
                 const Competition::TValues& values = {}) {
        TKarteiTable teile = Wettkampf().Table("BahnTeil");
        teile.Open();
        ASSERT_TRUE(LocateBahnTeil(teile, bahnNr, teil.chopped(1).toInt(), teil.right(1)));
        teile.Edit();
        teile.FieldByName("BahnKm").SetValue(1.5);
        for (const auto& [field, value] : values) teile.FieldByName(field).SetValue(value);
        WriteQVBahnPostenToDB(teile, posten);
    }
    // Adds a class. `bahnNrs` has the course number of each leg, or 0 if the leg has no course.
    int AddKat(const QString& name, const QList<int>& bahnNrs, Competition::TValues values = {}) {
        values.insert(
            values.begin(),
            {{"KatKurz", name}, {"KatLang", name}, {"AnzL", int(bahnNrs.size())}, {"StartZ1", 0}});
        for (int i = 0; i < bahnNrs.size(); ++i) {
            if (bahnNrs[i] > 0) values.emplace_back(Kat::BahnNr(i + 1), bahnNrs[i]);
        }
        return Wettkampf().Add("Kat", values);
    }
    // Adds a team with a runner for each forking: "AB", "#2" or "" (none). The teams get the bib
    // numbers 1, 2, 3 …
    int AddStaffel(int katNr, const QStringList& kombis, Competition::TValues values = {}) {
        values.insert(values.begin(),
                      {{"KatNr", katNr}, {"StartNr", Wettkampf().Count("Teiln") + 1}});
        const int team = Wettkampf().Add("Teiln", values);
        for (int i = 0; i < kombis.size(); ++i) AddLaeufer(team, i + 1, kombis[i]);
        return team;
    }
    void AddLaeufer(int team, int lNr, const QString& kombi, const QString& name = {}) {
        const bool isSimple = kombi.startsWith('#');
        Wettkampf().Add("TeilnSt",
                        {{"StIdNr", team},
                         {"LNr", lNr},
                         {"Xtra", lNr > 100},
                         {"Name", name.isEmpty() ? QString("L%1").arg(lNr) : name},
                         {"Var", isSimple ? "A" : kombi},
                         {"TbNr", isSimple ? QVariant(kombi.mid(1).toInt()) : QVariant()}});
    }

    // The table's records: "1 Lang, 2 Kurz".
    QString Stored(const QString& tableName, const QString& fields) {
        TKarteiTable table = Wettkampf().Table(tableName);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (const TField* field : table.FieldList(fields)) values += field->AsString();
            records += values.join(' ').trimmed();
        }
        return records.join(", ");
    }
    // "1A 31 32, 1B"
    QString Teile(int bahnNr) {
        TKarteiTable teile = Wettkampf().Table("BahnTeil");
        teile.SetIndexName(BahnTeil::ByTbNrVar);
        QStringList texts;
        for (teile.Open(); !teile.Eof(); teile.Next()) {
            if (teile.FieldByName("BahnNr").AsInteger() != bahnNr) continue;
            QString text =
                teile.FieldByName("TbNr").AsString() + teile.FieldByName("Var").AsString();
            for (const int code : ReadQVBahnPostenFromDB(teile)) text += QString(" %1").arg(code);
            texts += text;
        }
        return texts.join(", ");
    }
};
