// Takes finish times from a Daze timing device. The device that reads punches has another port.
#pragma once

#include "finish/timing/window/QVZielZeitnahmeBase.h"

class TQVZielZeitnahmeDazeForm : public TQVZielZeitnahmeBaseForm {
public:
    explicit TQVZielZeitnahmeDazeForm(QWidget* owner);

    TZNGroupbox* gb_DazeTiming;
    TZNRadioButton *rb_TimingDazetag, *rb_dazeTypETR;
    TZNCheckbox* fld_UseETSTime1;
    TGeraetGroup* gb_ZnDevice;

protected:
    void InitForm() override;
    void ReadSettings() override;
    void AfterShow() override;
    void BeforeClose() override;
    void WriteSettings() override;
    void FreeObjects() override;

    void InitZnTreiber() override;
    void ConnectDevices() override;
    void ConnectCSDevice() override;
    void ConnectZnDevice() override;

private:
    int ChosenTimingDazeTyp() const;
    void ApplyTimingTypChoice();
    void ApplyETSTimeChoice();
    bool StopAndReportIfSameDevice();
    void StartZnLeseStation();

    bool isConnectingZn_ = false;
};
