// Helpers for dialogs that offer several file formats.
#pragma once

#include <QBoxLayout>

class TZNDateiEdit;

// Adds an indented layout for the options of the format whose radio button was added last.
inline QBoxLayout* AddFormatOptions(QBoxLayout* to) {
    constexpr int Indent = 22;
    auto* options = new QVBoxLayout;
    options->setContentsMargins(Indent, 0, 0, 0);
    to->addLayout(options);
    return options;
}

// Fills the file name edit with the last file of the chosen format. If the user has typed or chosen
// another name, it stays when the format changes, with the extension of the new format. The name
// also stays if there is no last file of the new format.
class TProposedFileName {
public:
    void Show(TZNDateiEdit& edit, const QString& extension, const QString& lastFile);

private:
    QString proposed_;
};
