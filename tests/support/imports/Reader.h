// Reads XML documents with an import's reader.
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

    // Returns the reader's output lines, or only Refused if the reader stops.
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
    // Returns the non-empty fields of each line with their numbers: "2=7 4=Bern".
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
    QTemporaryDir folder; // for the reader's input
    QStringList ignored;  // tags
};
