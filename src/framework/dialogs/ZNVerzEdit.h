// An edit for a folder. Its text is red while the folder doesn't exist. Its button opens the folder
// dialog.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TZNVerzEdit : public TZNTextEdit {
public:
    explicit TZNVerzEdit(QWidget* parent = nullptr);

    QString Verz() const; // with "/" at its end; empty if the edit is empty
    void SetVerz(const QString& verz);
    bool Exists() const; // always false for a relative path

    TEvent<> OnSelect; // the folder dialog has closed, also by Cancel

private:
    void SelectVerz();
};
