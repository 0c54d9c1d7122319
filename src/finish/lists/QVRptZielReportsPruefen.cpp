#include "finish/lists/QVRptZielReportsPruefen.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/cards/FormerCards.h"
#include "framework/formats/RptFontStyle.h"

static constexpr std::pair<TFinishIssue, const char*> Sections[] = {
    {TFinishIssue::Missing, "Fehlende Teilnehmer"},
    {TFinishIssue::NotStarted, "Noch nicht gestartet, soweit bekannt"},
    {TFinishIssue::NoStartTime, "Ausgelesen oder im Ziel, ohne Startzeit"},
    {TFinishIssue::NoFinishTime, "Ausgelesen oder im Ziel, ohne Zielzeit"},
    {TFinishIssue::GuessedTime, "Teilnehmer, deren Zielzeit nur vermutet ist"},
    {TFinishIssue::NoCard, "Teilnehmer im Ziel ohne Chip"},
};

TQVRptZielReportsPruefenForm::TQVRptZielReportsPruefenForm(QWidget* owner)
    : TQVRptZielReportsBaseForm(owner, "QVRptZielReportsPruefenForm",
                                {.Title = "Fehlende Teilnehmer", .ReportId = 5060002}) {}

void TQVRptZielReportsPruefenForm::WriteSelectedRecords() {
    now_ = QDateTime::currentDateTime();
    check_.emplace(*AktWK(), Snapshot(), now_);
    sightingText_.emplace(*AktWK());
    sections_.clear();
    TQVRptZielReportsBaseForm::WriteSelectedRecords();

    // Warns if cards from an earlier day are stored. Runners may still have the result code "not
    // started" from that day, and nobody would search for them.
    if (const QString former = CardsFromEarlierDaysText(*AktWK()); !former.isEmpty()) {
        ReportWriter.WriteLog(RptMark::Bold + ("*** " + former));
        ReportWriter.WriteLog(CardsFromEarlierDaysAdvice());
    }
    WriteSummary();
    WriteSections();
    WriteVerdict();
    ReportWriter.WriteLeer();
}

// Includes runners whose class was deleted.
void TQVRptZielReportsPruefenForm::WriteRecord(int idNr, TGridRecord) {
    const TZielLaeufer* const laeufer = Snapshot().FindLaeufer(idNr);
    if (laeufer) sections_[check_->IssueOf(*laeufer)].push_back(laeufer);
}

// Counts all runners, selected or not.
void TQVRptZielReportsPruefenForm::WriteSummary() {
    const auto write = [this](const QString& kat, const QString& anzahl, const QString& fehlen) {
        TReportFelder zeile(ReportWriter, 2);
        zeile.WriteFeld(kat, Feld::KatLang);
        zeile.WriteFeld(anzahl, Feld::Anzahl, 1);
        zeile.WriteFeld(fehlen, Feld::Anzahl, 2);
        zeile.WriteList(TReportZeile::KeinSatz);
    };
    ReportWriter.WriteLeer();
    WriteHeading("Zusammenfassung nach Kategorien",
                 QString(" (%1: %2)").arg(MLText("RptErg_Stand"), TimeOfDayText(now_)));
    write(RptMark::Italic + MLText("Kategorie"), RptMark::Italic + MLText("Anzahl"),
          RptMark::Italic + MLText("Fehlen"));
    TFinishCount sum;
    for (const auto& [katNr, count] : check_->CountMissingByKat()) {
        const TRaceKat* const kat = Snapshot().FindKat(katNr);
        write(kat ? kat->KatLang : QString::number(std::max(0, katNr)),
              QString::number(count.Total), QString::number(count.Missing));
        sum.Total += count.Total;
        sum.Missing += count.Missing;
    }
    ReportWriter.WriteLeer();
    write(MLText("Gesamt"), QString::number(sum.Total), QString::number(sum.Missing));
    WriteBlankLines(2);
}

void TQVRptZielReportsPruefenForm::WriteSections() {
    qsizetype selected = 0;
    for (const auto& [mangel, runners] : sections_) {
        selected += std::ranges::count_if(runners, [](const TZielLaeufer* laeufer) {
            return TFinishCheck::TakesPart(*laeufer->Staffel);
        });
    }
    for (const auto& [mangel, title] : Sections) {
        const std::vector<const TZielLaeufer*>& runners = sections_[mangel];
        if (mangel == TFinishIssue::GuessedTime && runners.empty()) continue;
        WriteHeading(title, ": " + MLText("%1 von %2").arg(runners.size()).arg(selected));
        if (mangel == TFinishIssue::Missing) WriteUnknownCards();
        for (const TZielLaeufer* laeufer : runners) WriteTeilnZeile(*laeufer);
        WriteBlankLines(2);
    }
}

// Until somebody assigns an unknown card, its runner is listed as missing although he is back.
void TQVRptZielReportsPruefenForm::WriteUnknownCards() {
    const auto isMissing = [](const auto& kat) { return kat.second.Missing > 0; };
    if (std::ranges::none_of(check_->CountMissingByKat(), isMissing)) return;
    QStringList cards;
    for (const TZielLaeufer* laeufer : check_->UnknownCards()) {
        cards += QString("%1 (%2)").arg(laeufer->ChipNr).arg(TimeOfDayText(laeufer->LeseZeit));
    }
    if (cards.isEmpty()) return;
    ReportWriter.WriteLog(RptMark::Bold + MLText("*** Unbekannte Chips, noch nicht zugeordnet:"));
    constexpr qsizetype PerLine = 4; // the printout of a longer line omits its middle
    for (qsizetype i = 0; i < cards.size(); i += PerLine) {
        ReportWriter.WriteLog(cards.mid(i, PerLine).join(", "));
    }
    ReportWriter.WriteLog(
        MLText("Wer damit gelaufen ist, ist zurueck. Hier stehen auch alle, die er "
               "losgeschickt haben kann."));
    ReportWriter.WriteLeer();
}

// Checks all runners, so that nobody reads "no errors" while an unselected runner is still out.
void TQVRptZielReportsPruefenForm::WriteVerdict() {
    qsizetype expected = 0, open = 0;
    for (const TZielStaffel& staffel : Snapshot().Staffeln()) {
        if (!TFinishCheck::TakesPart(staffel)) continue;
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            ++expected;
            if (check_->IssueOf(laeufer) != TFinishIssue::None) ++open;
        }
    }
    for (const auto& [mangel, title] : Sections) open -= std::ssize(sections_[mangel]);
    if (open > 0) {
        ReportWriter.WriteLog(RptMark::Bold +
                              MLText("*** Weitere %1 Teilnehmer sind hier nicht ausgewaehlt, haben "
                                     "aber auch nicht abgeschlossen.")
                                  .arg(open));
    } else if (!TeilnGefunden) {
        ReportWriter.WriteLog(MLText("+++ keine Fehler") + ": " +
                              MLText("alle %1 Teilnehmer haben abgeschlossen").arg(expected));
    }
}

// --- A line ---

// Returns e.g. "11:23:10 Posten 47 (Bruecke)" or "Disqu, 09:58:00 Check".
QString TQVRptZielReportsPruefenForm::ResultAndLastSeenText(const TZielLaeufer& laeufer) const {
    QStringList parts;
    if (laeufer.NCKen() != Wertung::OK) parts += laeufer.Einzel.ToWKZeit(SSMMSS).RptNCText();
    if (const std::optional<TSighting> seen = check_->FindLastSighting(laeufer)) {
        parts += (*sightingText_)(*seen, Formats());
    }
    return parts.join(", ");
}

TReportFelder TQVRptZielReportsPruefenForm::BuildLaeuferZeile(const TZielLaeufer& laeufer) {
    TReportFelder zeile = TQVRptZielReportsBaseForm::BuildLaeuferZeile(laeufer);
    const TListFormats formats = Formats();
    const TFinishIssue mangel = check_->IssueOf(laeufer);
    const bool isMissing = mangel == TFinishIssue::Missing;
    const std::optional<int> seenStart = check_->Sightings().FindSubstituteStart(laeufer);
    const int start = seenStart.value_or(isMissing ? check_->StartOf(laeufer) : laeufer.Start);
    zeile.WriteFeld(formats.ZeitText(start) + (seenStart ? "#" : ""), Feld::Startzeit);

    if (laeufer.Ziel == Zeit::Keine && !check_->IsCardReadAfterRun(laeufer)) {
        if (const std::optional<int> seen = check_->Sightings().FindSubstituteZiel(laeufer, start))
            zeile.WriteFeld(formats.ZeitText(*seen) + '#', Feld::Zielzeit);
    } else if (isMissing && laeufer.Ziel != Zeit::Keine) {
        // The finish may be of another day.
        zeile.WriteFeld(formats.ZeitText(laeufer.Ziel) + " ?", Feld::Zielzeit);
    }
    if (!isMissing && mangel != TFinishIssue::NotStarted) return zeile;
    zeile.WriteFeld(ResultAndLastSeenText(laeufer), Feld::Text);
    const int running = isMissing ? check_->RunningTimeSoFar(start) : Zeit::Keine;
    zeile.WriteFeld(TWKZeit().Init(running, formats.Anzeige.WKZeitFormat).RptText(), Feld::Zeit);
    return zeile;
}
