// "Chips einlesen": stores cards from a reader as results, without a key being pressed.
//
// Cards go through a TCardQueue. The reader gives its signal as soon as a card is in a log. Once
// started, the window shows no message box by itself.
#pragma once

#include "finish/cards/CardQueue.h"
#include "finish/readout/LastCardPanel.h"
#include "finish/tickets/TicketQueue.h"
#include "finish/timing/window/GeraetGroup.h"
#include "platform/system/AwakeScope.h"
#include "reports/window/LogForm.h"

class TDazeTreiber;

class TQVZielChipsLesenForm : public TLogForm {
public:
    explicit TQVZielChipsLesenForm(QWidget* owner);

    TLastCardPanel* LastCard;
    TGeraetGroup* gb_CSDevice;
    TZNCombobox* fld_DazeTyp;
    TZNCSLed* CSLed;
    TZNCheckbox* fld_NotfallModus;
    TTicketQueue Tickets{*this, FormSettings};

    void OpenTables() override; // the tables for the tickets
    void CloseTables() override;
    void WriteLabelFields(int idNr) override;
    bool ConfirmClose() override;

protected:
    TQVZielChipsLesenForm(QWidget* owner, const char* name, const TListInfo& info);

    // --- Where the cards come from: here the device. A source posts TChipReadMsg ---

    virtual void InitCardSource();
    virtual void StopCardSource();
    virtual std::vector<TBaseControlCard>& IncomingCards(); // oldest first
    virtual void AcknowledgeCards(int count);               // `count` cards are in a log now
    virtual bool IsReading() const;                         // cards may still come

    void ShowStatus(const QString& text); // translates `text`, and adds the time of day

    void DefineLabelFields() override;
    bool ReadLabelLayout() override;
    void InitStatusLine() override;
    void TranslateForm() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;
    void SaveLayoutGeneral() override;
    void FreeObjects() override;
    void DoLabels() override;
    void HandleMessage(TZNMessage& message) override;

private:
    void StoreCardsAndPrintDueTickets(bool retriesFailedCards);
    void HandleStoredCard(const TStoredCard& card, TCardTables& db);
    void ReportCardNotStoredYet(const TBaseControlCard& card, const QString& error);
    void ReportCardIsInNotfallLog(const TBaseControlCard& card);
    void UpdateLogError(const QString& error);
    void ShowWaitingChipsAndScheduleRetry();
    void PrintDueTicketSheets();
    void fld_NotfallModusClick();

    // The device: ChipsLesenDevice.cpp
    void BuildDeviceControls();
    void ConnectCSDevice(bool byUser);
    void CheckStation();
    void HandleDeviceChange(const QString& name, bool wasAdded);
    void HandleChipTreiberError();
    QString ChipAndHolderText(int chipNr);
    void ShowOffline(const QString& reason);
    void ApplyDazeTyp();
    void DiscardRepeatedCards();
    TDazeTreiber* DazeTreiber() const;

    const TAwakeScope awake_;
    std::optional<TCardQueue> queue_; // exists while cards are read
    TClockCheck clockCheck_;
    std::optional<TCardTables> ticketTables_;
    QTimer retryTimer_;
    int lastChipNr_ = 0;            // of the card that was read last
    QString logError_, printError_; // already reported

    std::unique_ptr<TBaseChipTreiber> ChipTreiber;
    std::vector<TBaseControlCard> noCards_;
    bool isConnecting_ = false;
    bool isProgramClosing_ = false; // the main window asks whether to close
    int LetzteECardNr = -1;         // the Daze card on the reader
    QDateTime lastSeen_;            // when the reader last had that card
    std::size_t checkedCards_ = 0;  // cards of the driver's list that aren't repetitions
};
