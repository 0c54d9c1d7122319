#include "finish/lists/QVRptZielChipsCodeKontrolle.h"

#include "data/rules/XtraLNr.h"
#include "framework/controls/forms/ZNMessageDlg.h"

TQVRptZielChipsCodeKontrolleForm::TQVRptZielChipsCodeKontrolleForm(QWidget* owner)
    : TChipsRunForm(owner, "QVRptZielChipsCodeKontrolleForm",
                    {.Title = "Code-Kontrolle", .ReportId = ChipReport::CodeKontrolle}) {
    miRefresh->setToolTip("Code-Kontrolle erneut ausfuehren");
    FixedIconImageIndex = 1;
}

void TQVRptZielChipsCodeKontrolleForm::BeforeWrite() {
    TChipsRunForm::BeforeWrite();
    kept_.clear();
    doubtful_.clear();
    unchecked_.clear();
    WriteStartLine("Start Code-Kontrolle:");
}

bool TQVRptZielChipsCodeKontrolleForm::IsDue(const TZielLaeufer& laeufer) {
    const TWKZeit ziel = TWKZeit().Init(laeufer.Ziel, laeufer.NCKen());
    // A class without any courses is none of those that are checked.
    const TRaceKat* const kat = laeufer.Staffel->Kat;
    const bool hasBahnen =
        kat && std::ranges::any_of(kat->Bahnen(), [](int bahnNr) { return bahnNr > 0; });
    if (hasBahnen && ChipTeilnRpt->Sollposten.isEmpty()) unchecked_.push_back(laeufer.IdNr);
    if (IsFehlstInDoubt(*ChipTeilnRpt, ziel)) {
        doubtful_.push_back(laeufer.IdNr);
    } else if (IsKeptByHand(*ChipTeilnRpt, ziel)) {
        kept_.push_back(laeufer.IdNr);
    }
    return CorrectedNCKen(*ChipTeilnRpt, ziel).has_value();
}

std::vector<TCorrectedRunner>
TQVRptZielChipsCodeKontrolleForm::Correct(TCardTables& db, std::span<const int> idNrs) {
    return RecheckCards(db, idNrs);
}

void TQVRptZielChipsCodeKontrolleForm::AfterWrite() {
    AskDoubtful();
    WriteRunners("Von Hand gewertet und nicht geaendert:", kept_);
    WriteRunners("Ohne Bahn oder Kombination, daher nicht geprueft:", unchecked_);
    TChipsRunForm::AfterWrite();
}

void TQVRptZielChipsCodeKontrolleForm::AskDoubtful() {
    if (doubtful_.empty()) return;
    QStringList names;
    for (const int idNr : doubtful_) {
        const TZielLaeufer& laeufer = *Stand().FindLaeufer(idNr);
        names += QString("%1-%2 %3")
                     .arg(laeufer.Staffel->StartNr.toString())
                     .arg(LegText(SortLNr(laeufer.LNr)), laeufer.Name);
    }
    const TWaitCursor usual(false);
    const QString question =
        MLText("Der Chip wurde korrigiert und ist jetzt vollstaendig, die Wertung ist noch "
               "\"Fehlst\":") +
        "\n\n" + names.join(", ") + "\n\n" + MLText("Sollen alle diese Laeufer \"OK\" werden?");
    if (FrageNein(this, windowTitle(), question)) {
        CorrectAndList(doubtful_, SetDoubtfulOK);
    } else {
        WriteRunners("Chip vollstaendig, weiterhin als Fehlst gewertet:", doubtful_);
    }
}

void TQVRptZielChipsCodeKontrolleForm::WriteRunners(const char* title,
                                                    const std::vector<int>& idNrs) {
    if (idNrs.empty()) return;
    WriteBetweenBlanks(MLText(title));
    for (const int idNr : idNrs) WriteTeilnZeile(*Stand().FindLaeufer(idNr));
}
