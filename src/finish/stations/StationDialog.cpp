/*
 * Holds what the dialogs that read a device have in common: showing the window, its close button
 * and caption, and storing the cards that were read. StoreBackupCards tells the owner how many
 * cards there are, writes them one at a time through WriteCard, and then reports the result. A
 * failed card doesn't stop the others.
 */
#include "finish/stations/StationDialog.h"

#include "chips/driver/StationMessages.h"
#include "finish/cards/CardTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/BaseDlg.h"

void IStationDialog::ShowBesideOwner() {
    TBaseDlgForm& dialog = Form();
    dialog.AlignWindow();
    dialog.show();
    dialog.raise();
    dialog.activateWindow();
}

void TurnCancelIntoClose(TBaseDlgForm& dialog) {
    dialog.btn_Cancel->setText("Schliessen");
    // The button no longer ends the dialog with a result. Its handler asks the dialog to close,
    // and the owner is activated only if that succeeds.
    dialog.btn_Cancel->ModalResult = mrNone;
    dialog.btn_Cancel->OnClick = [&dialog] {
        if (dialog.Close() && dialog.Owner()) dialog.Owner()->activateWindow();
    };
}

void AppendToCaption(TBaseDlgForm& dialog, QString& formCaption, const QString& word) {
    // The caller's string grows too, so a second call appends to the first word.
    formCaption += " - " + MLText(word);
    dialog.setWindowTitle(formCaption);
    dialog.FormTitleText->setText(formCaption);
}

QString CountText(const QString& text, int count) {
    return MLText(text) + ": " + QString::number(count);
}

// `error` keeps the text of the first failure.
static bool WriteCard(TKarteiTable& log, const TBaseControlCard& card, QString& error) {
    try {
        if (!log.Active()) log.Open();
        ToChipSatz(*AktWK(), card).WriteToDB(log, true);
        // Flushed for each card, so a card counts as stored only after this has succeeded.
        log.FlushBuffers();
        return true;
    } catch (const EError&) {
        if (error.isEmpty()) error = ErrorText(std::current_exception());
        return false;
    }
}

void StoreBackupCards(TBaseDlgForm& dialog, TZNProgressbar& bar, const TKarteiTable& chipLogDB,
                      const std::vector<TBaseControlCard>& cards, int unusableCount) {
    const int count = static_cast<int>(cards.size());
    SendMsg(dialog.Owner(), TStationCardsMsg(unusableCount, count));
    bar.StopAnimation();
    // Writing fills the second half of the bar: with 5 cards the range is 0 to 10, and the first
    // card sets 6. The minimum of 1 keeps the range from being empty without cards.
    bar.setRange(0, std::max(1, 2 * count));
    int stored = 0;
    QString error;
    {
        // A table object of its own leaves the caller's table untouched. It is gone before the
        // owner hears of the result.
        TKarteiTable log(chipLogDB.DatabaseName(), chipLogDB.TableName());
        for (int i = 0; i < count; ++i) {
            // An invalid card isn't written and counts as faulty, but leaves `error` empty, so it
            // alone brings up no message.
            if (cards[i].IsValid && WriteCard(log, cards[i], error)) ++stored;
            bar.setValue(count + i + 1);
            bar.SetStatusText(CountText("Schreibe_CS", i + 1));
            ProcessMessages();
        }
    }

    QString status = CountText("Anzahl verarbeitete Chips", stored);
    // With 2 unusable entries and 9 of 10 cards stored, 2 + 10 - 9 gives 3 faulty ones.
    if (const int faulty = unusableCount + count - stored; faulty > 0) {
        status += " / " + MLText("Fehlerhafte Chips:") + ' ' + QString::number(faulty);
    }
    bar.SetStatusText(status);
    SendMsg(dialog.Owner(), TStationResultMsg(count - stored, stored));
    if (error.isEmpty()) return;
    ShowFehler(&dialog, MLText("Nicht alle Chips konnten gespeichert werden.\\\\nLoeschen Sie den "
                               "Backup-Speicher nicht!") +
                            "\n\n" + error);
}
