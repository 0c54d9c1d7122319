/*
 * Maintains the SpKat rows of one competition and checks them against its classes and courses. The
 * tables stay open, and the methods share their current records: IsCodeInBahn() needs katDB_ to
 * stand on the right class, which RecreateControlRows() and FindFault() see to before calling it.
 * Methods that change SpKat do so in a transaction and refresh the table first, so that they start
 * from its present rows.
 */
#include "online/controls/Funkposten.h"

#include "chips/punches/OnlineStempel.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

std::vector<TOpTypRow> ReadOpTypRows(TDataSet& spKatDB) {
    std::vector<TOpTypRow> rows;
    for (TRecordReader row(spKatDB); row.Next();) {
        // A null KatNr reads as 0, so such a row counts as a station too.
        if (row[SpKat::KatNr].toInt() > 0) continue;
        rows.push_back(
            {row[SpKat::IdNr].toInt(), row[SpKat::CodeNr].toInt(), row[SpKat::PNr].toInt()});
    }
    return rows;
}

TFunkposten::TFunkposten(const TQVWKDaten& wk)
    : spKatDB_(wk.aktWKVerz, SpKat::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      bahnenDB_(wk.aktWKVerz, Bahnen::Table),
      bahnTeilDB_(wk.aktWKVerz, BahnTeil::Table),
      posBesDB_(wk.aktWKVerz, PosBes::Table) {
    for (TKarteiTable* table : {&spKatDB_, &katDB_, &bahnenDB_, &bahnTeilDB_, &posBesDB_}) {
        table->Open();
    }
}

// --- Courses ---

bool TFunkposten::IsPostenOfWK(int codeNr) {
    return posBesDB_.Locate(PosBes::CodeNr, codeNr);
}

bool TFunkposten::IsCodeInBahn(int lNr, int codeNr, int& position) {
    position = -1;
    const QVariant bahnNr = katDB_.FieldByName(Kat::BahnNr(lNr)).Value();
    // Locate() also moves bahnenDB_ to the course, whose SimpleModus is read below.
    if (bahnNr.isNull() || !bahnenDB_.Locate(Bahnen::BahnNr, bahnNr)) return false;
    bahnTeilDB_.SetFilter(FilterText(BahnTeil::BahnNr, bahnNr));
    bahnTeilDB_.SetFiltered(true);
    // A course can have several parts, and the first one that contains the code decides.
    for (bahnTeilDB_.First(); !bahnTeilDB_.Eof(); bahnTeilDB_.Next()) {
        const qsizetype index = ReadQVBahnPostenFromDB(bahnTeilDB_).indexOf(codeNr);
        if (index < 0) continue;
        // For the codes 31, 45, 52, code 45 has index 1 and gets position 2. On a forked course
        // position stays -1 although the result is true, so callers need both values.
        if (bahnenDB_.FieldByName(Bahnen::SimpleModus).AsBoolean()) position = int(index) + 1;
        return true;
    }
    return false;
}

// --- Rows ---

std::map<std::pair<int, int>, TFunkposten::TTyped> TFunkposten::EnteredValuesOf(int codeNr) {
    std::map<std::pair<int, int>, TTyped> typed;
    for (TRecordReader row(spKatDB_); row.Next();) {
        if (row[SpKat::CodeNr].toInt() != codeNr) continue;
        // If a class and leg occur twice, the first row's values are kept.
        typed.try_emplace({row[SpKat::KatNr].toInt(), row[SpKat::LNr].toInt()},
                          TTyped{row[SpKat::PNr], row[SpKat::Text]});
    }
    return typed;
}

void TFunkposten::AppendRow(int katNr, int lNr, const QVariant& pNr, int codeNr,
                            const QVariant& text) {
    spKatDB_.Append();
    InitSpKatRec(spKatDB_);
    spKatDB_.FieldByName(SpKat::KatNr).SetValue(katNr);
    spKatDB_.FieldByName(SpKat::LNr).SetValue(lNr);
    spKatDB_.FieldByName(SpKat::PNr).SetValue(pNr);
    spKatDB_.FieldByName(SpKat::CodeNr).SetValue(codeNr);
    spKatDB_.FieldByName(SpKat::Show).SetValue(katNr > 0);
    // Without a text, the field stays as InitSpKatRec() has set it.
    if (!text.isNull()) spKatDB_.FieldByName(SpKat::Text).SetValue(text);
    PostWithNewIdNr(spKatDB_);
}

// Deletes all rows with this code, including those of stations. Opens no transaction, so the
// caller must have one.
void TFunkposten::DeleteSpKatRows(int codeNr) {
    spKatDB_.Refresh();
    while (spKatDB_.Locate(SpKat::CodeNr, codeNr)) spKatDB_.Delete();
}

void TFunkposten::DeleteCodeNr(int codeNr) {
    TTableTransaction transaction(spKatDB_);
    DeleteSpKatRows(codeNr);
    transaction.Commit();
}

void TFunkposten::RecreateControlRows(int codeNr) {
    TTableTransaction transaction(spKatDB_);
    spKatDB_.Refresh();
    // Must be read before the rows are deleted, since nothing else holds the entered values.
    const std::map<std::pair<int, int>, TTyped> typed = EnteredValuesOf(codeNr);
    DeleteSpKatRows(codeNr);
    for (katDB_.First(); !katDB_.Eof(); katDB_.Next()) {
        const int katNr = katDB_.FieldByName(Kat::KatNr).AsInteger();
        if (katNr == ReserveKatNr) continue;
        const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
        for (int lNr = 1, position = -1; lNr <= anzL; ++lNr) {
            if (!IsCodeInBahn(lNr, codeNr, position)) continue;
            const auto before = typed.find({katNr, lNr});
            const TTyped values = before == typed.end() ? TTyped() : before->second;
            // A computed position replaces the entered one. On a forked course the entered one is
            // kept, or PNr stays null if there was none, which HasRowWithoutPNr() then finds.
            AppendRow(katNr, lNr, position > 0 ? QVariant(position) : values.PNr, codeNr,
                      values.Text);
        }
    }
    transaction.Commit();
}

// Uses the codes 11 to 20 for start, 21 to 30 for finish and 1 to 10 for the other types. Takes
// the code after the highest one in use and doesn't fill gaps: with 21 and 23 in use, a new finish
// gets 24. Once 30 is in use, `next` becomes 31, so the row is stored with 30 and reported as a
// duplicate.
TFunkposten::TNewRow TFunkposten::CreateStation(int opTyp) {
    constexpr int CodesOfType = 10;
    const int first = opTyp == OpTyp::Start ? 11 : opTyp == OpTyp::Finish ? 21 : 1;
    const int last = first + CodesOfType - 1;

    TTableTransaction transaction(spKatDB_);
    spKatDB_.Refresh();
    int next = first;
    for (TRecordReader row(spKatDB_); row.Next();) {
        if (const int used = row[SpKat::CodeNr].toInt(); used <= last)
            next = std::max(next, used + 1);
    }
    // Class and leg -1 mark the row as a station, whose PNr holds the type.
    AppendRow(-1, -1, opTyp, std::min(next, last));
    const int idNr = spKatDB_.FieldByName(SpKat::IdNr).AsInteger();
    transaction.Commit();
    return {idNr, next > last};
}

bool TFunkposten::HasRowWithoutPNr() {
    for (TRecordReader row(spKatDB_); row.Next();) {
        if (row[SpKat::PNr].isNull()) return true;
    }
    return false;
}

std::array<int, 3> TFunkposten::FinishStationCodes() {
    std::array codes{-1, -1, -1};
    std::size_t count = 0;
    for (const TOpTypRow& row : ReadOpTypRows(spKatDB_)) {
        // If there are more than three finish stations, the first three in the table's order are
        // returned.
        if (row.opTyp == OpTyp::Finish && count < codes.size()) codes[count++] = row.CodeNr;
    }
    return codes;
}

std::optional<TFunkposten::TFault> TFunkposten::FindFault(const TDataSet& row) {
    const auto value = [&](const char* field) { return row.FieldByName(field).AsInteger(); };
    const int codeNr = value(SpKat::CodeNr), lNr = value(SpKat::LNr);
    if (value(SpKat::KatNr) <= 0) {
        for (const TOpTypRow& other : ReadOpTypRows(spKatDB_)) {
            // Skips the row itself by its IdNr, so that saving an edited station doesn't conflict
            // with its own stored code. Codes in class rows aren't compared.
            if (other.CodeNr != codeNr || other.IdNr == value(SpKat::IdNr)) continue;
            return TFault{TFault::InCodeNr, MLText("Code-Nr. schon vorhanden")};
        }
        return {};
    }
    // Also moves katDB_ to the class, on which all checks below rely.
    if (!katDB_.Locate(Kat::KatNr, value(SpKat::KatNr))) {
        return TFault{TFault::InKat, MLText("Kategorie unbekannt")};
    }
    if (const int anzL = katDB_.FieldByName(Kat::AnzL).AsInteger(); lNr < 1 || lNr > anzL) {
        return TFault{TFault::InKat,
                      MLText("Anzahl Strecken dieser Kategorie:") + ' ' + QString::number(anzL)};
    }
    // Checked before the code, because IsCodeInBahn() also returns false without a course and the
    // user would get the wrong message.
    if (katDB_.FieldByName(Kat::BahnNr(lNr)).IsNull()) {
        return TFault{TFault::InBahn, MLText("- Keine Bahn definiert fuer diese Kategorie -")};
    }
    if (int position = -1; !IsCodeInBahn(lNr, codeNr, position)) {
        return TFault{TFault::InCodeNr, MLText("Die Codenr. ist nicht in der Bahn enthalten.")};
    }
    return {};
}
