#include "finish/cards/CardRecheck.h"

#include "data/rules/XtraLNr.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Forms.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "tables/dataset/RecordReader.h"

static constexpr int MostNamed = 25; // the box must fit on the screen

// Returns the runners whose card was read. Extra runners come last: when checked, one of them may
// replace the leg's regular runner, who must have been checked before.
static std::vector<int> RunnersWithReadCards(const TQVWKDaten& wk, const std::set<int>& teams) {
    TTableCursor cards(wk.CreateWKTable(Chip::Table)), table(wk.CreateWKTable(TeilnSt::Table));
    std::set<int> read;
    for (TRecordReader card(cards); card.Next();) {
        read.insert(card[Chip::IdNr].toInt());
    }
    std::vector<int> runners;
    if (read.empty()) return runners; // the usual case before the race
    table.SetIndexName(TeilnSt::ByStLNr);
    for (TRecordReader runner(table); runner.Next();) {
        const int idNr = runner[TeilnSt::IdNr].toInt();
        if (read.contains(idNr) && teams.contains(runner[TeilnSt::StIdNr].toInt()))
            runners.push_back(idNr);
    }
    return runners;
}

static void CorrectResultsOfTeams(const std::set<int>& teams, QStringList& changed) {
    const std::vector<int> runners = RunnersWithReadCards(*AktWK(), teams);
    if (runners.empty()) return;
    TCardTables db(*AktWK());
    db.Refresh();
    for (std::span<const int> left = runners; !left.empty();) {
        const std::size_t count = std::min(left.size(), CorrectionBatchSize);
        for (const TCorrectedRunner& runner : CorrectResultsFromCards(db, left.first(count))) {
            db.LocateOrThrow(runner.CurrentIdNr);
            changed += QString("%1-%2 %3: %4")
                           .arg(db.Teiln.FieldByName(Teiln::StartNr).AsString(),
                                LegText(db.TeilnSt.FieldByName(TeilnSt::LNr).AsInteger()),
                                GetNameStr(db.TeilnSt, 0), WertungText(runner.Lauf.Ziel.NCKen));
        }
        left = left.subspan(count);
    }
}

void InstallCardRecheck() {
    OnRecheckCards = [](const std::set<int>& teams) {
        QStringList texts;
        const TOutcome outcome = RunUnattended(LockWait, [&] {
            TFinishLog::UpdateAfterStartOrCardChanges(); // stores times that didn't fit the former
                                                         // start
            CorrectResultsOfTeams(teams, texts);
        });
        if (!texts.isEmpty()) {
            const QString count = QString(" %1").arg(texts.size());
            if (texts.size() > MostNamed) texts = texts.mid(0, MostNamed) << "...";
            texts.prepend(MLText("Nach der Aenderung anders gewertet:") + count);
        }
        if (!outcome) {
            texts += outcome.Error;
            texts += MLText("Wiederholen Sie die \"Code-Kontrolle\".");
        }
        if (texts.isEmpty()) return;
        PostCall(qApp, [texts] { // a dialog may be about to close
            ProcessMessages();   // activates the window behind the dialog
            if (QWidget* const form = ActiveOrMainForm())
                ShowNonModalMeldung(form, MLText("Code-Kontrolle"), texts.join('\n'));
        });
    };
}
