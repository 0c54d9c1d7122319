// Takes finish times from the clock of the PC. The space bar takes a time wherever the focus is,
// even if a message box is open. If a timing device has failed, the times are converted to the
// device's clock.
#pragma once

#include "finish/timing/KeyClock.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"

class TQVZielZeitnahmePCUhrForm : public TQVZielZeitnahmeBaseForm {
public:
    explicit TQVZielZeitnahmePCUhrForm(QWidget* owner);

    TZNWKZeitEdit* fld_Ziel; // the running clock

    bool FormKeyDown(QKeyEvent* e) override;
    bool FormKeyUp(QKeyEvent* e) override;

protected:
    void InitForm() override;
    void AfterVisible() override;
    void FreeObjects() override;
    void UpdateZeitColumn() override;
    QString GetStationModeFehler(int mode) const override;
    bool UsesStationDespiteFehler() const override;
    void ConnectDevices() override;
    void HandleDeviceFehler(const QString& text) override;
    void CheckClock() override; // warns if it was set

private:
    QDateTime UpdateKeyClockAndGetMoment(const QKeyEvent& key);
    void ShowClock();

    TKeyClock keyClock_;
    std::optional<quint64> lastSpaceRelease_; // X11 timestamp of the last release of the space bar
    TClockSteps steps_;
    QTimer ZielzeitTimer;
};
