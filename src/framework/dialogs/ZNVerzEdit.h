// An edit for a folder: its text is red while there is no such folder, and its button opens the
// chooser for folders.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TZNVerzEdit : public TZNTextEdit {
public:
    explicit TZNVerzEdit(QWidget* parent = nullptr);

    QString Verz() const; // with "/" at its end; empty when the edit is
    void SetVerz(const QString& verz);
    bool Exists() const; // only a whole path does

    TEvent<> OnSelect; // the user is back from the chooser, with a folder or without

private:
    void SelectVerz();
};
