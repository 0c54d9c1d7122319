// A dialog in which the user chooses a file, which needn't exist yet.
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

    // `fileName` may be a file, a folder or only a name. If the user cancels, it stays the same.
    // Extensions begin with their dot; ".*" allows any. A single extension is appended to a name
    // that lacks it. If there are several, the name must have one of them.
    //
    // Pass false for `showAll` if the caller adds a number or time stamp to the name itself. Then
    // the list omits numbered copies, and the time stamp is removed from the selected name.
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
    void ApplyTypedPathOrAbort();
    [[noreturn]] void OpenFolderAndAbort(const QString& verz);

    QStringList aktExt;
    bool ShowAll = true;
};

// Returns whether the name ends with a number, such as "Lauf_0003.znb".
bool IsNumberedCopy(const QString& fileName);
// Returns "Lauf.znb" for "20240301_101500_Lauf.znb".
QString WithoutTimeStamp(const QString& fileName);
