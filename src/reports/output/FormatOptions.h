// Helpers for dialogs that offer several file formats.
#pragma once

#include <QBoxLayout>

class TZNDateiEdit;

// Adds an indented layout for the options below a format's radio button.
inline QBoxLayout* AddFormatOptions(QBoxLayout* to) {
    constexpr int Indent = 22;
    auto* options = new QVBoxLayout;
    options->setContentsMargins(Indent, 0, 0, 0);
    to->addLayout(options);
    return options;
}

// Proposes the last file name for the chosen format. If the user has entered another name, only
// changes its extension with the format.
class TProposedFileName {
public:
    void Show(TZNDateiEdit& edit, const QString& extension, const QString& lastFile);

private:
    QString proposed_;
};
