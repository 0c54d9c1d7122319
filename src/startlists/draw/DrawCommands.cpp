// The commands of the window "Startliste erstellen" that change bib numbers.
#include "startlists/draw/QVStlErstellenKat.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNNummernDlg.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/system/System.h"

#include <ranges>

namespace {
constexpr auto QuestionCaption = "Startnummern vergeben";
constexpr int MostNames = 8;
} // namespace

// --- What is allowed ---

bool TQVStlErstellenKatForm::CanDrawAllKats() const {
    return !startData_.HasTeamWithAnyZiel() && IsOverview();
}

bool TQVStlErstellenKatForm::CanRenumberKat() const {
    const TStartKat* kat = AktKat();
    return kat && IsNumberedByKat() && !kat->HasTeamWithAnyZiel() &&
           CheckOf(*kat).Status != stNoTeam;
}

void TQVStlErstellenKatForm::EnableOwnControls() {
    TBoardForm::EnableOwnControls();
    miStlStartNrKat->setEnabled(CanRenumberKat());
    miStlVerschiebenKat->setEnabled(CanRenumberKat());
    miStlStartNrAlle->setEnabled(CanDrawAllKats());
    miStlStartNrClub->setEnabled(CanDrawAllKats());
    miStlAnpassen->setEnabled(CanDrawAllKats() && IsNumberedByKat());
}

// Aborts if the command is no longer allowed, for example because a runner has finished.
void TQVStlErstellenKatForm::RebuildAndCheckAllowed(const std::function<bool()>& isAllowed) {
    const int katNr = aktKatNr_;
    AktWK()->ReadWKCfg();
    Rebuild();
    if (katNr != aktKatNr_) FocusKat(katNr); // the class is gone: don't change another one
    if (isAllowed()) return;
    QString text = MLText("Die Startlisten-Auslosung ist deshalb nur eingeschraenkt moeglich.");
    text.prepend(MLText(startData_.HasTeamWithAnyZiel()
                            ? "Einige Teilnehmer haben bereits Zielzeiten."
                            : "Die Daten wurden inzwischen geaendert.") +
                 '\n');
    ShowMeldung(this, windowTitle(), text);
    Abort();
}

// --- Running a command ---

int TQVStlErstellenKatForm::AskFirstNrOrAbort(TZNMenuItem* item, int offered) {
    const int firstNr = ShowNummernDlg(this, item, offered);
    if (firstNr <= 0) Abort();
    return firstNr;
}

int TQVStlErstellenKatForm::AskFirstNrOfAllKatsOrAbort(TZNMenuItem* item, bool byClass) {
    RebuildAndCheckAllowed([this] { return CanDrawAllKats(); });
    const int before = AktWK()->StlStartNr1;
    const bool isOtherMode = byClass ? !IsNumberedByKat() : IsNumberedByKat() && before > 0;
    const char* const question =
        byClass ? "Die Startnummern wurden zuletzt vereinsweise vergeben.\\\\nSind Sie sicher, "
                  "dass Sie das aendern wollen?"
                : "Die Startnummern wurden zuletzt kategorienweise vergeben.\\\\nSind Sie sicher, "
                  "dass Sie das aendern wollen?";
    if (isOtherMode && !FrageJaNein(this, QuestionCaption, question)) Abort();
    return AskFirstNrOrAbort(item, std::max(before, 1));
}

TStartNrDraw TQVStlErstellenKatForm::CreateDraw() const {
    return {*AktWK(), static_cast<TVakantPosition>(fld_StlVakant->currentIndex())};
}

void TQVStlErstellenKatForm::ConfirmVerluste(const TVerluste& verluste, const TDrawCommand& command,
                                             const QStringList& renumbered) {
    int karten = 0;
    RunOrAbort([&] {
        const TWaitCursor wait;
        karten = CreateDraw().CountStartNrsWithChangedMaps(command);
    });
    if (verluste.IsEmpty() && karten == 0 && renumbered.isEmpty()) return;
    QString text =
        VerlusteQuestionText("Wollen Sie wirklich neue Startnummern vergeben?", verluste.Text());
    if (karten == 1) text += '\n' + MLText("1 Startnummer bekommt eine andere Karte.");
    if (karten > 1)
        text += '\n' + MLText("%1 Startnummern bekommen eine andere Karte.").arg(karten);
    if (!renumbered.isEmpty()) {
        text += '\n' + MLText("Auch diese Staffeln bekommen eine andere Startnummer:") + '\n' +
                renumbered.mid(0, MostNames).join('\n');
    }
    if (renumbered.size() > MostNames) {
        text += '\n' + MLText("und %1 weitere Staffeln").arg(renumbered.size() - MostNames);
    }
    if (!FrageNein(this, QuestionCaption, text)) Abort();
}

void TQVStlErstellenKatForm::RunDraw(const TDrawCommand& command) {
    const QScopedValueRollback drawing(isDrawing_, true);
    WriteHint({}); // may name the numbers of an earlier drag
    std::vector<TVakantChange> changes;
    Guarded([&] {
        try {
            RunOrAbort([&] {
                const TWaitCursor wait;
                TStartNrDraw draw = CreateDraw();
                const auto end = qScopeGuard([&] {
                    ProgressBar->hide();
                    changes = draw.VakantChanges;
                });
                draw.OnProgress = [this](int done, int count, const QString& name) {
                    ProgressBar->setRange(0, count + 1);
                    ProgressBar->setValue(done + 2);
                    ProgressBar->SetStatusText(name);
                    ProgressBar->show();
                    ProgressBar->repaint();
                };
                command(draw);
            });
        } catch (const EVakantClubError& error) {
            ShowFehler(this, error.what());
        }
    });
    Guarded([this] {
        AktWK()->ReadWKCfg(); // the draw has stored the way of numbering
        Rebuild();
    });
    ShowVakantChanges(changes);
    FocusWorkGrid();
}

void TQVStlErstellenKatForm::ShowVakantChanges(const std::vector<TVakantChange>& changes) {
    for (const auto& [katLang, diff] : changes) {
        const QStringList lines{
            MLText("Kategorie") + ' ' + katLang,
            QString::number(std::abs(diff)) + ' ' +
                MLText(diff < 0 ? "Vakantplaetze wurden geloescht."
                                : "Vakantplaetze wurden hinzugefuegt."),
            MLText("Bitte ueberpruefen Sie die Vakantplaetze auf ihre Startnummern.")};
        ShowMeldung(this, windowTitle(), lines.join('\n'));
    }
}

// --- The menu "Startnummern" ---

void TQVStlErstellenKatForm::miStlStartNrAlleClick() {
    const int firstNr = AskFirstNrOfAllKatsOrAbort(miStlStartNrAlle, true);
    RebuildAndCheckAllowed([this] { return CanDrawAllKats(); });
    const TDrawCommand command = [=](TStartNrDraw& draw) { draw.DrawAllKats(firstNr); };
    ConfirmVerluste(CreateDraw().CountDrawVerluste([](int) { return true; }, true, true), command);
    RebuildAndCheckAllowed([this] { return CanDrawAllKats(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlStartNrClubClick() {
    const int firstNr = AskFirstNrOfAllKatsOrAbort(miStlStartNrClub, false);
    const bool withVakant =
        FrageJaNein(this, QuestionCaption, "Sollen die Vakantplaetze angepasst werden?");
    RebuildAndCheckAllowed([this] { return CanDrawAllKats(); });
    const TDrawCommand command = [=](TStartNrDraw& draw) {
        draw.NumberByClub(firstNr, withVakant);
    };
    ConfirmVerluste(CreateDraw().CountDrawVerluste([](int) { return true; }, true, withVakant),
                    command);
    RebuildAndCheckAllowed([this] { return CanDrawAllKats(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlStartNrKatClick() {
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    const std::set<int> taken = startData_.StartNrsOfOtherKats(aktKatNr_);
    const int free = taken.empty() ? 1 : *taken.rbegin() + 1;
    const int before = AktKat()->FirstNr();
    const int firstNr = AskFirstNrOrAbort(miStlStartNrKat, before > 0 ? before : free);
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    const TDrawCommand command = [firstNr, katNr = aktKatNr_](TStartNrDraw& draw) {
        int nextNr = firstNr;
        draw.LosKategorie(katNr, nextNr);
    };
    ConfirmVerluste(CreateDraw().CountDrawVerluste([this](int katNr) { return katNr == aktKatNr_; },
                                                   true, true),
                    command);
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlVerschiebenKatClick() {
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    if (AktKat()->FirstNr() == 0) ShowFehlerAbort(this, StlStatusText(stNotDrawn, *AktKat()));
    const int firstNr = AskFirstNrOrAbort(miStlVerschiebenKat, AktKat()->FirstNr());
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    const TDrawCommand command = [firstNr, katNr = aktKatNr_](TStartNrDraw& draw) {
        draw.VerschiebenKategorie(katNr, firstNr);
    };
    ConfirmVerluste(CreateDraw().CountShiftVerluste(aktKatNr_, firstNr), command);
    RebuildAndCheckAllowed([this] { return CanRenumberKat(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlAnpassenClick() {
    RebuildAndCheckAllowed([this] { return CanDrawAllKats() && IsNumberedByKat(); });
    const TDrawCommand command = [](TStartNrDraw& draw) { draw.ResolveConflictsAndDrawMissing(); };
    ConfirmVerluste(CreateDraw().CountResolveConflictsVerluste(), command);
    RunDraw(command);
}

// --- Dragging a team to another number ---

void TQVStlErstellenKatForm::HandleDragStart(QString& text) {
    const TStartRow* row = RowOf(tvKat->FocusedRecord());
    if (!CanRenumberKat() || !row || !row->Team) {
        SystemBeep();
        Abort();
    }
    DragRow = tvKat->FocusedRow();
    text = tvKat->DisplayText(tvKat->FocusedRecord(), *tvKat->VisibleColumns().front());
}

void TQVStlErstellenKatForm::HandleDragOver(const TGridDragPlace& at, bool& accept) {
    const TStartRow* row = RowOf(at.Hit.Record);
    if (row) tvKat->FocusRow(at.Hit.Row);
    accept = row && !ComputeStartRowMove(rows_, DragRow, at.Hit.Row).empty();
}

// Returns the teams that get a new number because another team was dragged. Returns none before the
// day of the race, since teams have no bibs yet.
QStringList
TQVStlErstellenKatForm::AlsoRenumberedTeams(const std::vector<TNewStartNr>& changes) const {
    QStringList names;
    if (!TRaceDay(*AktWK()).IsInRacePeriod(QDateTime::currentDateTime())) return names;
    for (const TNewStartNr& change : changes | std::views::drop(1)) { // without the dragged team
        const TGridRecord record = tvKat->FindRecord(Teiln::IdNr, change.IdNr);
        if (RowOf(record)->Team->IsVakant()) continue;
        names += QString::number(*change.Before) + ' ' +
                 tvKat->DisplayText(record, *tvKat->VisibleColumns().front());
    }
    return names;
}

void TQVStlErstellenKatForm::HandleDrop(const TGridDragPlace& at) {
    const std::vector<TNewStartNr> changes =
        ComputeStartRowMove(rows_, std::exchange(DragRow, -1), at.Hit.Row);
    if (changes.empty()) return SystemBeep();
    const int topRow = tvKat->TopRow();
    ConfirmVerluste(
        CreateDraw().CountRenumberVerluste(changes),
        [&](TStartNrDraw& draw) { draw.RenumberOrDeleteTeamsIfUnchanged(changes); },
        AlsoRenumberedTeams(changes));
    QStringList numbers;
    RunDraw([&](TStartNrDraw& draw) {
        if (!draw.RenumberOrDeleteTeamsIfUnchanged(changes))
            return SystemBeep(); // the rebuilt rows show what has changed
        for (const TNewStartNr& change : changes) {
            if (change.Before && change.After > 0)
                numbers += QString("%1 -> %2").arg(*change.Before).arg(change.After);
        }
    });
    // Names the numbers, because a short drag can look like a click.
    if (!numbers.isEmpty()) WriteHint(MLText("Neue Startnummern:") + ' ' + numbers.join(", "));
    tvKat->SetTopRow(topRow);
    tvKat->FocusRecord(tvKat->FindRecord(Teiln::IdNr, changes.front().IdNr));
}
