// Finish times from the clock of the PC: the space bar takes one, wherever the focus is, and also
// while the window asks something. Behind a device that has failed they go on by its clock.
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
    bool IsOwnStation() const override;
    void ConnectDevices() override;
    void ShowDeviceFehler(const QString& text) override;
    void WatchClock() override; // when it was set

private:
    QDateTime MomentOf(const QKeyEvent& key);
    void ShowClock();

    TKeyClock keyClock_;
    std::optional<quint64> released_; // when the space bar was, by the clock of X11
    TClockSteps steps_;
    QTimer ZielzeitTimer;
};
