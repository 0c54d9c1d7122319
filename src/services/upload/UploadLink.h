// What can be uploaded to a service, and what describes the window that does it.
//
// An upload is a list whose export goes to the linked event (UploadForms.h). A service names each
// of its windows by a description:
//
//     inline constexpr TUploadInfo MyStl{ptMine, "MyUploadStlForm", 83350};
//     using TMyUploadStlForm = TUploadOf<TUploadStlForm, MyStl>;
#pragma once

#include "framework/web/WebPortal.h"

class QWidget;

enum TUploadKind { ukStartliste, ukErgebnis, ukLiveErgebnis, ukFunkposten };

// Of the links that post a list as it is.
class IUploadLink {
public:
    virtual QString UploadPath(TUploadKind kind) const = 0;

protected:
    ~IUploadLink() = default;
};

struct TUploadInfo {
    TPortal Portal;
    const char* FormName; // of its section in the settings file
    int Help;
    int ReportId = 0; // without one it shares layouts and settings with its list
};

template <class Form, const TUploadInfo& Info>
class TUploadOf : public Form {
public:
    explicit TUploadOf(QWidget* owner) : Form(owner, Info) {}
};
