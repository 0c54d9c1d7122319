// "Chips einlesen": cards from a reader become results, without a key being pressed.
//
// Their way is that of TCardQueue. The reader gives its signal as soon as a card is in a log. Once
// it runs, the window tells everything in its log and above it, and shows no box by itself.
#pragma once

#include "finish/cards/CardQueue.h"
#include "finish/readout/LastCardPanel.h"
#include "finish/tickets/TicketQueue.h"
#include "finish/timing/window/GeraetGroup.h"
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

    void OpenTables() override; // those of the tickets
    void CloseTables() override;
    void WriteLabelFields(int idNr) override;
    bool ConfirmClose() override;

protected:
    TQVZielChipsLesenForm(QWidget* owner, const char* name, const TListInfo& info);

    // --- Where the cards come from: here the device. A source posts TChipReadMsg ---

    virtual void StartCardSource();
    virtual void StopCardSource();
    virtual std::vector<TBaseControlCard>& IncomingCards(); // oldest first
    virtual void AcknowledgeCards(int count);               // so many have left it for a log
    virtual bool IsReading() const;                    // cards may come

    void ShowStatus(const QString& text); // native; with the time of day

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
    void StoreIncomingCards(bool again);
    void HandleStoredCard(const TStoredCard& card, TCardTables& db);
    void HandleWaitingCard(const TBaseControlCard& card, const QString& error);
    void HandleNotfallCard(const TBaseControlCard& card);
    void ShowLogFailure(const QString& error);
    void UpdateWaitingCards();
    void PrintTickets();
    void fld_NotfallModusClick();

    // The device: ChipsLesenDevice.cpp
    void BuildDeviceSettings();
    void ConnectCSDevice(bool byUser);
    void CheckStation();
    void HandleDeviceChange(const QString& name, bool came);
    void HandleChipTreiberError();
    QString HolderText(int chipNr);
    void ShowOffline(const QString& why);
    void ApplyDazeTyp();
    void DiscardRepeatedCards();
    TDazeTreiber* DazeTreiber() const;

    std::optional<TCardQueue> queue_; // while cards are taken
    TClockCheck clockCheck_;
    std::optional<TCardTables> ticketTables_;
    QTimer retryTimer_;
    int lastChipNr_ = 0;            // that was read
    QString logError_, printError_; // told already

    std::unique_ptr<TBaseChipTreiber> ChipTreiber;
    std::vector<TBaseControlCard> noCards_;
    bool isConnecting_ = false;
    bool isProgramClosing_ = false; // while the main window asks
    int LetzteECardNr =
        -1; // the Daze card that lies on the reader, and when it was last seen there
    QDateTime lastSeen_;
    std::size_t checkedCards_ = 0; // of the driver's list, against that
};
