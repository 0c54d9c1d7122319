// Choosing a file, also one that isn't there yet, in the program's own dialog.
//
//     const TFormPtr dialog(CreateForm<TZNFileForm>(this));
//     QString datei = fld_Dateiname->text();
//     if (dialog->SelectFile(datei, {".znb"}, true)) …
#pragma once

#include "framework/dialogs/ZNVerzDlg.h"

class TZNFileList;

class TZNFileForm : public TZNVerzForm {
public:
    explicit TZNFileForm(QWidget* owner, bool allowNeuVerz = true);

    // The name may be a file, a folder or only a name; it is the same when the user cancelled.
    // Extensions begin with their dot, and ".*" is any. With one of them a name is completed, with
    // several it must have one.
    //
    // Without showAll the list leaves numbered copies out, and the time stamp in front of a name is
    // none of it: for callers that number or stamp the files they write.
    bool SelectFile(QString& fileName, const QStringList& extensions, bool showAll);

    TZNSplitter* VerzSplitter;
    TZNMenuPanel* FilePanel;
    TZNFileList* fld_DateiSelect;
    TZNTextEdit* fld_Dateiname;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void VerzChanged() override;
    void ValidateData() override;
    void DoClose() override;

private:
    void ApplyTypedPath();
    [[noreturn]] void OpenFolderAndAbort(const QString& verz);

    QStringList aktExt;
    bool ShowAll = true;
};

// "Lauf_0003.znb": one of several that were written automatically.
bool IsNumberedCopy(const QString& fileName);
// "Lauf.znb" of "20240301_101500_Lauf.znb".
QString WithoutTimeStamp(const QString& fileName);
