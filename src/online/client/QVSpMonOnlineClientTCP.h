// "Online-Monitor Client TCP": passes on the punches that timing devices, other programs and the
// time taking of other PCs send to its port. Their type is told here, by their code.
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
