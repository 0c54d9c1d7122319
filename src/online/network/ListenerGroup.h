// The group box in which users set the port for incoming punches, and start and stop the listener.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "online/network/PunchListener.h"

class IniFile;

class TListenerGroup : public TZNGroupbox {
public:
    // The texts are German: MLText() translates them.
    struct TKind {
        const char* Section; // of the settings file
        int DefaultPort;
        bool IsEnciphered;
        const char *Caption, *StartHint, *StopHint;
        const char *Started, *Stopped, *NotStarted;
    };
    explicit TListenerGroup(const TKind& kind);

    TZNIntegerEdit* fld_Port;
    TZNLabel* fld_ServerStatus;
    TZNMenuItem *btn_Connect, *btn_DisConnect;
    TPunchListener Listener;
    TEvent<> OnStarting; // may abort
    TEvent<> OnStarted;

    void ReadSettings(const IniFile& ini);
    void WriteSettings(IniFile& ini) const;

    int Port() const; // as typed
    void Start();     // shows an error to the user
    void Stop();

private:
    void ShowListenerStatus();

    const TKind kind_;
};
