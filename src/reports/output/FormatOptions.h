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

// Proposes a format's last file name whenever the user chooses a format. A name that the user has
// entered only gets the new extension.
class TProposedFileName {
public:
    void Show(TZNDateiEdit& edit, const QString& extension, const QString& lastFile);

private:
    QString proposed_;
};
