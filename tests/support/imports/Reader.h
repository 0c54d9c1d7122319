// What a reader of XML makes of a document.
#pragma once

#include "framework/basics/TextReader.h"
#include "framework/basics/XMLAllg.h"
#include "imports/ImportLine.h"
#include "support/data/Exports.h"
#include "support/reports/LayoutFolders.h"

#include <gmock/gmock.h>

class ReaderTest : public testing::Test {
protected:
    static constexpr auto Refused = "refused";

    // Its lines as they are; only Refused for a document that is.
    QStringList Scan(TXMLImport& reader, const QByteArray& document) {
        ReplaceFile(folder.filePath("a.xml"), document);
        TZNXmlScanner scanner;
        scanner.LoadFromFile(folder.filePath("a.xml"));
        scanner.Execute(reader);
        if (scanner.Stopped()) return {Refused};
        reader.Finalize();
        ignored = reader.TagList;
        return TTextReader(reader.Tempfilename).ReadLines();
    }
    // Of each line the fields that aren't empty, with their numbers: "2=7 4=Bern".
    static QStringList Fields(QStringList lines) {
        for (QString& raw : lines) {
            if (raw == Refused) continue;
            const TImportLine line(raw);
            QStringList fields;
            for (int i = 1; i <= line.Count(); ++i) {
                if (!line.Text(i).isEmpty()) fields += QString::number(i) + '=' + line.Text(i);
            }
            raw = fields.join(' ');
        }
        return lines;
    }

    const ExportSettings formats;
    LayoutFolders folders;
    QTemporaryDir folder; // for the reader's file
    QStringList ignored;  // tags
};
