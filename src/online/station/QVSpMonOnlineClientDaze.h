// The "Online-Monitor Client" for Daze units. Their mode isn't read, so the type of a punch always
// comes from its code.
#pragma once

#include "finish/timing/window/DazeGroup.h"
#include "online/station/QVSpMonOnlineClient.h"

class TDazeTreiber;

class TQVSpMonOnlineClientDazeForm : public TQVSpMonOnlineClientForm {
public:
    explicit TQVSpMonOnlineClientDazeForm(QWidget* owner);

    TDazeGroup* gb_Daze;
    TZNButton* btn_ETSMemory;

protected:
    std::unique_ptr<TBaseChipTreiber> CreateTreiber(const TChipTreiberOptions& options) override;
    bool AcceptAndCompletePunch(TOnlineStempelRec& punch) override;
    void StartReceiveOnly() override;
    void ShowReceiveOnlyStatus() override;
    void HandleReadError(const QString& text) override;

    void ReadSettings() override;
    void WriteSettings() override;
    void AfterShow() override;

private:
    TDazeTreiber& Treiber() const;
    void ApplyDazeTyp();
    void btn_ETSMemoryClick();

    int LetzteECardNr = -1;
    int AnzVonMem = 0; // punches since the memory was requested
};
