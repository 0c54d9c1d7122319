// The uploads that a service accepts, and the description of an upload window.
//
// An upload window is a list whose export goes to the linked event (UploadForms.h). A service
// declares each window with a TUploadInfo:
//
//     inline constexpr TUploadInfo MyStl{ptMine, "MyUploadStlForm", 83350};
//     using TMyUploadStlForm = TUploadOf<TUploadStlForm, MyStl>;
#pragma once

#include "framework/web/WebPortal.h"

class QWidget;

enum TUploadKind { ukStartliste, ukErgebnis, ukLiveErgebnis, ukFunkposten };

// Implemented by the links to services that receive lists in their normal export format.
class IUploadLink {
public:
    virtual QString UploadPath(TUploadKind kind) const = 0;

protected:
    ~IUploadLink() = default;
};

struct TUploadInfo {
    TPortal Portal;
    const char* FormName; // section in the settings file
    int Help;
    int ReportId = 0; // 0: shares layouts and settings with its list
};

template <class Form, const TUploadInfo& Info>
class TUploadOf : public Form {
public:
    explicit TUploadOf(QWidget* owner) : Form(owner, Info) {}
};
