// The group box with the settings of one web service.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "online/web/DazeUnitList.h"
#include "online/web/WebService.h"

class TServiceGroup : public TZNGroupbox {
public:
    // The controls are named after the service: gb_ROC, fld_ROCServerURL …
    TServiceGroup(const TWebService& service, QWidget* window);

    const TWebService& Service;

    // Fields that the service doesn't need are nullptr.
    TZNTextEdit *fld_ServerURL, *fld_Request;
    TZNIntegerEdit* fld_Id = nullptr;
    TZNPasswordEdit* fld_ApiKey = nullptr;
    TZNDateEdit* fld_AnfDatum;
    TZNWKZeitEdit* fld_AnfZeit;
    TZNIntegerEdit* fld_LastId = nullptr;
    TZNCheckbox* fld_ThisDayOnly;
    TDazeUnitList* fld_DazeUnits = nullptr;

    void Show(const TWebCfg& cfg); // all fields but ThisDayOnly
    void ShowStartingPoint(const TWebCfg& cfg);
    TWebCfg Cfg() const;

    QWidgetList MissingFields() const;
    void EnableFields(bool enable);

private:
    QByteArray ControlName(const char* pattern) const;
    QFormLayout* AddSubgroup(const char* namePattern, const QString& caption);
    TZNTextEdit* AddResettableEdit(QFormLayout* rows, const char* namePattern,
                                   const QString& caption, const QString& usual);

    std::vector<TZNGroupbox*> parts_;
};
