// The main window for relay competitions, with the menu and the open competition (AktWK()). Call
// OpenWK after another competition was chosen or the open one was overwritten.
#pragma once

#include "framework/web/WebPortal.h"
#include "shell/MainMenu.h"
#include "shell/WKMain.h"

#include <array>

class TQVMainForm : public TWKMainForm {
public:
    explicit TQVMainForm(QWidget* owner, TSplashForm* splash = nullptr);

    void OpenWK() override;
    void SetMenuState() override;

protected:
    void InitMenus() override;
    bool AfterDlgReport(int code) override;
    bool SendMailsReport(int code, QWidget* report) override;
    void HandleMessage(TZNMessage& message) override;
    void BeforeDestruction() override;

private:
    void RunMenuEntry(const TMenuEntry& entry, TZNMenuItem* item);
    void EnsurePreconditionOrAbort(TGuard guard);
    void ReopenWKIfNeeded(TAfterAction follows, bool isAccepted);
    void CloseWK();

    bool IsLinked(TPortal portal) const;
    void CheckLinked(TPortal portal); // aborts if the competition isn't linked
    void CheckCanDownloadArchiv(TPortal portal);
    void ShowPortale();
    void miSpMonOnlineClientClick();

    void UpdateLiveMenuItems();
    void miErgLiveShowClick();
    void miErgLiveAddClick();
    void miErgLiveCloseClick();

    struct TMenuControl {
        const TMenu* Menu;
        TZNMenuItem* Item;
    };
    struct TEntryControl {
        const TMenuEntry* Entry;
        QWidget* Control;
    };
    std::vector<TMenuControl> menus_;
    std::vector<TEntryControl> entries_;
    std::array<std::unique_ptr<IWebPortal>, PortalCount> portals_;
};
