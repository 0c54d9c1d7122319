// What a reader of XML makes of a service's reply.
#pragma once

#include "imports/ImportLine.h"

#include <vector>

class QWidget;
class TXMLImport;

QString XMLReaderFolder(); // for the reader's temporary file

// A reply that can't be read, or that the reader refuses, is told and aborts.
std::vector<TImportLine> ReadReplyLines(QWidget* owner, TXMLImport& reader,
                                        const QString& fileName);
[[noreturn]] void ShowWrongReplyAbort(QWidget* owner);
// Tells what the work raises about the reply's file or its letters, and aborts then.
void ReadReplyFile(QWidget* owner, const QString& fileName, const std::function<void()>& read);
