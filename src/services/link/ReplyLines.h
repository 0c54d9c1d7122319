// Reads a service's XML reply with a TXMLImport.
#pragma once

#include "imports/ImportLine.h"

#include <vector>

class QWidget;
class TXMLImport;

// Converts the reply to import lines with `reader`. If the reply is unreadable or of the wrong
// kind, shows a message and aborts.
std::vector<TImportLine> ReadReplyLinesOrAbort(QWidget* owner, TXMLImport& reader,
                                               const QString& fileName);
[[noreturn]] void ShowWrongReplyAbort(QWidget* owner);
// Calls `read`. If it throws because of the file or its encoding, shows a message and aborts.
void RunFileReadOrAbort(QWidget* owner, const QString& fileName, const std::function<void()>& read);
