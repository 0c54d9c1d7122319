// "QV12 Chip Reader Server": the readout of cards that come from other PCs. The user first sets a
// password and starts the server.
#pragma once

#include "finish/readout/CardServer.h"
#include "finish/readout/QVZielChipsLesen.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class TQVZielChipReaderServerForm : public TQVZielChipsLesenForm {
public:
    explicit TQVZielChipReaderServerForm(QWidget* owner);

    TZNIntegerEdit* fld_Port;
    TZNPasswordEdit* fld_Passwort;
    TZNButton *btn_StartServer, *btn_StopServer;

protected:
    void InitCardSource() override;
    void StopCardSource() override;
    std::vector<TBaseControlCard>& IncomingCards() override { return server_.Cards; }
    void AcknowledgeCards(int count) override { server_.AcknowledgeCards(count); }
    bool IsReading() const override { return server_.IsRunning(); }

    void ReadSettings() override;
    void WriteSettings() override;

private:
    void btn_StartServerClick();
    void ShowServerState();

    TCardServer server_;
};
