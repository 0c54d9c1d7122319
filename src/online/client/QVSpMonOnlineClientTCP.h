// "Online-Monitor Client TCP": receives punches from timing devices, programs and PCs on a TCP
// port, and sends them to the server. The control code determines the type of a punch.
#pragma once

#include "online/client/OLSpMonOnlineClientBase.h"
#include "online/client/RecModeGroup.h"

class TQVSpMonOnlineClientTCPForm : public TOLSpMonOnlineClientBaseForm {
public:
    explicit TQVSpMonOnlineClientTCPForm(QWidget* owner);

    TRecModeGroup* gb_RecMode;

protected:
    void InitClient() override;
    void ProcessPunches() override;
    int WaitingCount() const override { return static_cast<int>(waiting_.size()); }

private:
    int GetReceivedOpTyp(int codeNr);

    std::vector<TOnlineStempelRec> waiting_;
};
