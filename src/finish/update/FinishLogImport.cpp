#include "finish/update/FinishLogImport.h"

#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"

TFinishLogImport::TFinishLogImport(const TQVWKDaten& wk)
    : race_(wk),
      teams_(wk),
      logDB_(wk.aktWKVerz, FinishLog::Table),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table) {
    for (TKarteiTable* table : {&logDB_, &teilnDB_, &teilnStDB_}) table->Open();
    teams_.Open();
    ReadNewRows(); // most of them while nobody waits
}

// Leg 2 is stored as 200 while it is open who of its runners it was. No number is none, be it 0 or
// Null.
TFinishLogImport::TKey TFinishLogImport::KeyOf(const TLogRow& row) {
    const auto number = [](int value) { return std::max(value, 0); };
    return {row.Zeit,
            row.ChipStempel,
            number(row.StartNr),
            SortLNr(number(row.LNr)),
            number(row.ChipNr),
            number(row.CodeNr),
            row.ZTyp};
}

void TFinishLogImport::ReadNewRows() {
    logDB_.Refresh();
    for (logDB_.FindNearest({lastIdNr_}); !logDB_.Eof(); logDB_.Next()) {
        const TLogRow row = TLogRow::Of(logDB_);
        if (row.IdNr <= lastIdNr_) continue;
        lastIdNr_ = row.IdNr;
        stored_.try_emplace(KeyOf(row), row,
                            logDB_.FieldByName(FinishLog::ChipLesezeit).AsDateTime(), false);
    }
}

// The team from the chip or the chip from the team, as the time taking would have found them.
void TFinishLogImport::CompleteRunner(TLogRow& row, bool isOfRace) {
    if (row.StartNr <= 0) {
        if (!isOfRace || row.ChipNr <= 0 || !teilnStDB_.Locate(TeilnSt::ChipNr, row.ChipNr) ||
            !teilnDB_.Locate(Teiln::IdNr, teilnStDB_.FieldByName(TeilnSt::StIdNr).Value())) {
            return;
        }
        row.StartNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
        row.LNr = teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger();
        return;
    }
    teams_.Read(row.StartNr);
    const TRaceTeam* const team = teams_.Find(row.StartNr);
    if (!team) return;
    if (const TLegOfLNr split = SplitLNr(row.LNr); split.XtraNr == 0 && !team->HasXtra(split.Leg)) {
        row.LNr = split.Leg;
    }
    if (teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team->IdNr, row.LNr})) {
        const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
        if (chipNr > 0) row.ChipNr = chipNr;
    }
}

bool TFinishLogImport::HasFinish(const TLogRow& row) {
    teams_.Read(row.StartNr);
    const TRaceTeam* const team = teams_.Find(row.StartNr);
    return team && team->ZielOf(row.LNr) != Zeit::Keine;
}

TFinishLogImport::TImported TFinishLogImport::ImportLogZeit(TDataSet& notfallLogDB) {
    TLogRow row = TLogRow::Of(notfallLogDB);
    const bool isOfRace = race_.IsOfRace(row.Lesezeit);
    CompleteRunner(row, isOfRace);
    if (const auto found = stored_.find(KeyOf(row)); found != stored_.end()) return found->second;
    if (!isOfRace && HasFinish(row)) return {row, row.Lesezeit, false, true};

    teams_.ApplyLegResult(row);
    logDB_.Append();
    row.Put(logDB_);
    for (const char* field : {FinishLog::ChipLesezeit, FinishLog::ChipManzeit}) {
        logDB_.FieldByName(field).SetValue(notfallLogDB.FieldByName(field).Value());
    }
    PostNumbered(logDB_);

    TImported imported{TLogRow::Of(logDB_),
                       logDB_.FieldByName(FinishLog::ChipLesezeit).AsDateTime(), false};
    lastIdNr_ = imported.Row.IdNr;
    stored_.emplace(KeyOf(imported.Row), imported);
    imported.IsInserted = true;
    return imported;
}

std::vector<TFinishLogImport::TImported> TFinishLogImport::Add(TDataSet& notfallLogDB,
                                                               std::span<const int> idNrs) {
    TOwnTable log(logDB_), teams(teilnDB_), runners(teilnStDB_);
    TTableTransaction transaction({&log, &teams, &runners});
    teams_.Open();
    teilnDB_.Refresh();
    teilnStDB_.Refresh();
    ReadNewRows();
    std::vector<TImported> imported;
    try {
        for (const int idNr : idNrs) {
            if (notfallLogDB.Locate(FinishLog::IdNr, idNr)) {
                imported.push_back(ImportLogZeit(notfallLogDB));
            }
        }
    } catch (...) {
        TryChanges(logDB_, [this] { logDB_.Cancel(); });
        throw;
    }
    transaction.Commit();
    return imported;
}
