#include "finish/readout/LastCardPanel.h"

static constexpr int MaxNumbers = 5; // of waiting cards
static constexpr int MaxMissing = 3; // more would push the verdict out of its line

static QString MissingText(TTeilnStempelList missing) {
    const int count = missing.Count();
    if (count <= MaxMissing) return PostenText(missing);
    missing.resize(MaxMissing);
    return QString("%1 ... [%2]").arg(PostenText(missing)).arg(count);
}

TLastCardPanel::TLastCardPanel() : TZNMenuPanel(Qt::Vertical) {
    Items->setSpacing(0);
    const auto add = [this](const char* name, int height, int pixels, bool bold) {
        auto* const line = AddControl<TZNTextPanel>(this, name);
        QFont font = line->font();
        font.setPixelSize(pixels);
        font.setBold(bold);
        line->setFont(font);
        line->setFixedHeight(height);
        line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        line->SetFrame(Look::Frame, {});
        return line;
    };
    fld_Verdict = add("fld_Verdict", 52, 32, true);
    fld_Details = add("fld_Details", 32, 18, false);
    fld_Waiting = add("fld_Waiting", 26, 13, true);
    fld_Waiting->SetFill(Bad);
    fld_Waiting->SetCaptionAlignment(Qt::AlignLeft);
    fld_Waiting->hide();
    Show(Qt::white, {});
}

void TLastCardPanel::Show(const QColor& color, const QString& verdict, const QString& details) {
    fld_Verdict->SetCaption(verdict);
    fld_Details->SetCaption(details);
    for (TZNTextPanel* line : {fld_Verdict, fld_Details}) line->SetFill(color);
}

void TLastCardPanel::Show(const TStoredCard& card, const QString& runner, const QString& zeit,
                          const QString& doubt) {
    if (card.OtherRunnerIdNr >= 0) {
        Show(Attention, MLText("Zweiter Lauf mit Chip") + ' ' + QString::number(card.ChipNr),
             runner);
    } else if (card.IsReserve) {
        Show(Attention,
             MLText(card.IsUncleared ? "Nicht geloeschter Chip" : "Unbekannter Chip") + ' ' +
                 QString::number(card.ChipNr),
             MLText(card.Text()));
    } else if (card.IsTrialReading) {
        Show(Attention, MLText("Vor dem Lauf gelesen"), runner);
    } else if (!card.Missing.empty()) {
        Show(Bad, WertungText(card.NCKen) + ":  " + MissingText(card.Missing), runner);
    } else if (card.LacksZielStempel) {
        Show(Bad, MLText("Zielstempel fehlt"), runner);
    } else if (card.NCKen != Wertung::OK) {
        Show(Bad, WertungText(card.NCKen), runner);
    } else if (card.IsZielBeforeStart) {
        Show(Attention, MLText("Zeit frueher als Startzeit"), runner);
    } else if (!card.HasCourse) {
        Show(Attention, (MLText("Keine Bahn") + "   " + zeit).trimmed(), runner);
    } else {
        QStringList verdict{WertungText(card.NCKen), zeit, doubt};
        verdict.removeAll(QString());
        Show(doubt.isEmpty() ? Good : Attention, verdict.join("   "), runner);
    }
}

void TLastCardPanel::ShowWaitingChips(const QList<int>& chipNrs, const QString& reason) {
    QStringList numbers;
    for (const int chipNr : chipNrs.mid(0, MaxNumbers)) numbers += QString::number(chipNr);
    if (chipNrs.size() > MaxNumbers) numbers += "...";
    fld_Waiting->SetCaption(QString(" %1 %2 (%3)   %4")
                                .arg(MLText("Wartende Chips:"), QString::number(chipNrs.size()),
                                     numbers.join(", "), reason));
    fld_Waiting->setToolTip(reason);
    fld_Waiting->setVisible(!chipNrs.isEmpty());
}
