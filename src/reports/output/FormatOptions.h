// For dialogs that offer several formats of a file.
#pragma once

#include <QBoxLayout>

// Room for the options of the format whose radio button was added last, set in below its caption.
inline QBoxLayout* AddFormatOptions(QBoxLayout* to) {
    constexpr int Indent = 22;
    auto* options = new QVBoxLayout;
    options->setContentsMargins(Indent, 0, 0, 0);
    to->addLayout(options);
    return options;
}
