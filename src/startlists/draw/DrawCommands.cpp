// How the window "Startliste erstellen" changes start numbers. StartNrDraw.h has the rules.
#include "startlists/draw/QVStlErstellenKat.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNNummernDlg.h"
#include "framework/work/VerlustFrage.h"
#include "platform/system/System.h"

#include <ranges>

namespace {
constexpr auto QuestionCaption = "Startnummern vergeben";
constexpr int MostNames = 8;
} // namespace

// --- What is allowed ---

bool TQVStlErstellenKatForm::CanDrawField() const {
    return !field_.HasZiel() && IsOverview();
}

bool TQVStlErstellenKatForm::CanChangeKat() const {
    const TStartKat* kat = AktKat();
    return kat && ByClass() && !kat->HasZiel() && CheckOf(*kat).Status != stNoTeam;
}

void TQVStlErstellenKatForm::EnableOwnControls() {
    TBoardForm::EnableOwnControls();
    miStlStartNrKat->setEnabled(CanChangeKat());
    miStlVerschiebenKat->setEnabled(CanChangeKat());
    miStlStartNrAlle->setEnabled(CanDrawField());
    miStlStartNrClub->setEnabled(CanDrawField());
    miStlAnpassen->setEnabled(CanDrawField() && ByClass());
}

// The window may have been open for hours: the first runners may have come in meanwhile.
void TQVStlErstellenKatForm::CheckStill(const std::function<bool()>& isAllowed) {
    const int katNr = aktKatNr_;
    AktWK()->ReadWKCfg();
    Rebuild();
    if (katNr != aktKatNr_) ChooseKat(katNr); // never another class in place of a deleted one
    if (isAllowed()) return;
    QString text = MLText("Die Startlisten-Auslosung ist deshalb nur eingeschraenkt moeglich.");
    text.prepend(MLText(field_.HasZiel() ? "Einige Teilnehmer haben bereits Zielzeiten."
                                         : "Die Daten wurden inzwischen geaendert.") +
                 '\n');
    ShowMeldung(this, windowTitle(), text);
    Abort();
}

// --- Running a command ---

int TQVStlErstellenKatForm::AskFirstNr(TZNMenuItem* item, int offered) {
    const int firstNr = ShowNummernDlg(this, item, offered);
    if (firstNr <= 0) Abort();
    return firstNr;
}

int TQVStlErstellenKatForm::AskFieldStart(TZNMenuItem* item, bool byClass) {
    CheckStill([this] { return CanDrawField(); });
    const int before = AktWK()->StlStartNr1;
    const bool isOtherMode = byClass ? !ByClass() : ByClass() && before > 0;
    const char* const question =
        byClass ? "Die Startnummern wurden zuletzt vereinsweise vergeben.\\\\nSind Sie sicher, "
                  "dass Sie das aendern wollen?"
                : "Die Startnummern wurden zuletzt kategorienweise vergeben.\\\\nSind Sie sicher, "
                  "dass Sie das aendern wollen?";
    if (isOtherMode && !FrageJaNein(this, QuestionCaption, question)) Abort();
    return AskFirstNr(item, std::max(before, 1));
}

TStartNrDraw TQVStlErstellenKatForm::NewDraw() const {
    return {*AktWK(), static_cast<TVakantPlatz>(fld_StlVakant->currentIndex())};
}

void TQVStlErstellenKatForm::AskVerluste(const TVerluste& verluste, const TDrawCommand& command,
                                         const QStringList& others) {
    int karten = 0;
    ChangeTables([&] {
        const TWaitCursor wait;
        karten = NewDraw().NeueKarten(command);
    });
    if (verluste.IsEmpty() && karten == 0 && others.isEmpty()) return;
    QString text = VerlustText("Wollen Sie wirklich neue Startnummern vergeben?", verluste.Text());
    if (karten == 1) text += '\n' + MLText("1 Startnummer bekommt eine andere Karte.");
    if (karten > 1)
        text += '\n' + MLText("%1 Startnummern bekommen eine andere Karte.").arg(karten);
    if (!others.isEmpty()) {
        text += '\n' + MLText("Auch diese Staffeln bekommen eine andere Startnummer:") + '\n' +
                others.mid(0, MostNames).join('\n');
    }
    if (others.size() > MostNames) {
        text += '\n' + MLText("und %1 weitere Staffeln").arg(others.size() - MostNames);
    }
    if (!FrageNein(this, QuestionCaption, text)) Abort();
}

void TQVStlErstellenKatForm::RunDraw(const TDrawCommand& work) {
    const QScopedValueRollback drawing(isDrawing_, true);
    std::vector<TVakantChange> changes;
    Guarded([&] {
        try {
            ChangeTables([&] {
                const TWaitCursor wait;
                TStartNrDraw draw = NewDraw();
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
                work(draw);
            });
        } catch (const EVakantClubError& error) {
            ShowFehler(this, error.what());
        }
    });
    Guarded([this] {
        AktWK()->ReadWKCfg(); // the draw has stored how the field is numbered
        Rebuild();
    });
    TellVakantChanges(changes);
    FocusWorkGrid();
}

void TQVStlErstellenKatForm::TellVakantChanges(const std::vector<TVakantChange>& changes) {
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
    const int firstNr = AskFieldStart(miStlStartNrAlle, true);
    CheckStill([this] { return CanDrawField(); });
    const TDrawCommand command = [=](TStartNrDraw& draw) { draw.LosAlle(firstNr); };
    AskVerluste(NewDraw().Verluste([](int) { return true; }, true, true), command);
    CheckStill([this] { return CanDrawField(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlStartNrClubClick() {
    const int firstNr = AskFieldStart(miStlStartNrClub, false);
    const bool withVakant =
        FrageJaNein(this, QuestionCaption, "Sollen die Vakantplaetze angepasst werden?");
    CheckStill([this] { return CanDrawField(); });
    const TDrawCommand command = [=](TStartNrDraw& draw) {
        draw.NummerierenClubs(firstNr, withVakant);
    };
    AskVerluste(NewDraw().Verluste([](int) { return true; }, true, withVakant), command);
    CheckStill([this] { return CanDrawField(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlStartNrKatClick() {
    CheckStill([this] { return CanChangeKat(); });
    const std::set<int> taken = field_.NumbersOfOthers(aktKatNr_);
    const int free = taken.empty() ? 1 : *taken.rbegin() + 1;
    const int before = AktKat()->FirstNr();
    const int firstNr = AskFirstNr(miStlStartNrKat, before > 0 ? before : free);
    CheckStill([this] { return CanChangeKat(); });
    const TDrawCommand command = [firstNr, katNr = aktKatNr_](TStartNrDraw& draw) {
        int nextNr = firstNr;
        draw.LosKategorie(katNr, nextNr);
    };
    AskVerluste(NewDraw().Verluste([this](int katNr) { return katNr == aktKatNr_; }, true, true),
                command);
    CheckStill([this] { return CanChangeKat(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlVerschiebenKatClick() {
    CheckStill([this] { return CanChangeKat(); });
    if (AktKat()->FirstNr() == 0) ShowFehlerAbort(this, StlStatusText(stNotDrawn, *AktKat()));
    const int firstNr = AskFirstNr(miStlVerschiebenKat, AktKat()->FirstNr());
    CheckStill([this] { return CanChangeKat(); });
    const TDrawCommand command = [firstNr, katNr = aktKatNr_](TStartNrDraw& draw) {
        draw.VerschiebenKategorie(katNr, firstNr);
    };
    AskVerluste(NewDraw().VerschiebeVerluste(aktKatNr_, firstNr), command);
    CheckStill([this] { return CanChangeKat(); });
    RunDraw(command);
}

void TQVStlErstellenKatForm::miStlAnpassenClick() {
    CheckStill([this] { return CanDrawField() && ByClass(); });
    const TDrawCommand command = [](TStartNrDraw& draw) { draw.KorrigierenKonflikte(); };
    AskVerluste(NewDraw().KonfliktVerluste(), command);
    RunDraw(command);
}

// --- Dragging a team to another number ---

void TQVStlErstellenKatForm::StartDrag(QString& text) {
    const TStartRow* row = RowOf(tvKat->FocusedRecord());
    if (!CanChangeKat() || !row || !row->Team) {
        SystemBeep();
        Abort();
    }
    DragRow = tvKat->FocusedRow();
    text = tvKat->DisplayText(tvKat->FocusedRecord(), *tvKat->VisibleColumns().front());
}

void TQVStlErstellenKatForm::DragOver(const TGridDragPlace& at, bool& accept) {
    const TStartRow* row = RowOf(at.Hit.Record);
    if (row) tvKat->FocusRow(at.Hit.Row);
    accept = row && !MoveStartRow(rows_, DragRow, at.Hit.Row).empty();
}

// From the race's day on they have their bibs and maps.
QStringList TQVStlErstellenKatForm::OthersWithBibs(const std::vector<TNewStartNr>& changes) const {
    QStringList names;
    if (!TRaceDay(*AktWK()).IsRaceTime(QDateTime::currentDateTime())) return names;
    for (const TNewStartNr& change : changes | std::views::drop(1)) { // behind the dragged one
        const TGridRecord record = tvKat->FindRecord(Teiln::IdNr, change.IdNr);
        if (RowOf(record)->Team->IsVakant()) continue;
        names += QString::number(*change.Before) + ' ' +
                 tvKat->DisplayText(record, *tvKat->VisibleColumns().front());
    }
    return names;
}

void TQVStlErstellenKatForm::DragDrop(const TGridDragPlace& at) {
    const std::vector<TNewStartNr> changes =
        MoveStartRow(rows_, std::exchange(DragRow, -1), at.Hit.Row);
    if (changes.empty()) return SystemBeep();
    const int topRow = tvKat->TopRow();
    AskVerluste(
        NewDraw().UmnummerierVerluste(changes),
        [&](TStartNrDraw& draw) { draw.Umnummerieren(changes); }, OthersWithBibs(changes));
    RunDraw([&](TStartNrDraw& draw) {
        if (!draw.Umnummerieren(changes)) SystemBeep(); // the rows will show what has changed
    });
    tvKat->SetTopRow(topRow);
    tvKat->FocusRecord(tvKat->FindRecord(Teiln::IdNr, changes.front().IdNr));
}
