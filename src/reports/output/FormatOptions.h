// For dialogs that offer several formats of a file.
#pragma once

#include <QBoxLayout>

class TZNDateiEdit;

// Room for the options of the format whose radio button was added last, set in below its caption.
inline QBoxLayout* AddFormatOptions(QBoxLayout* to) {
    constexpr int Indent = 22;
    auto* options = new QVBoxLayout;
    options->setContentsMargins(Indent, 0, 0, 0);
    to->addLayout(options);
    return options;
}

// The edit shows each format's last file. What the user has typed or chosen stays when he changes
// the format, with the other extension; so does any name where that format never had one.
class TProposedFileName {
public:
    void Show(TZNDateiEdit& edit, const QString& extension, const QString& lastFile);

private:
    QString proposed_;
};
