// What tests of exports share: the settings they write with, and reading back what was written.
#pragma once

#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/system/System.h"
#include "support/framework/Print.h"

#include <QCoreApplication>
#include <QXmlStreamReader>
#include <gtest/gtest.h>

// Semicolons and double quotes, German amounts; a test may change them meanwhile.
class ExportSettings {
public:
    ExportSettings() {
        QCoreApplication::setApplicationName("QV12");
        AppCfg().CSVDelimiter = 1;
        AppCfg().CSVStringDelimiter = 0;
        AppCfg().ExcelFormat = false;
        UserLocale german = before_;
        german.DecimalSeparator = ",";
        german.ShortDateFormat = "dd.MM.yyyy";
        german.CurrencyDecimals = 2;
        SetUserLocaleForTests(german);
    }
    ~ExportSettings() {
        SetUserLocaleForTests(before_);
        FreeAppCfg();
    }

private:
    const UserLocale before_ = GetUserLocale();
};

// The columns as the program's imports read them.
inline QStringList ReadColumns(const QString& line) {
    const QString quote = GetCSVStringDelimiter();
    QStringList columns;
    for (int position = 0; position < line.size();) {
        columns << GetCSVField(line, position, GetCSVDelimiter(), quote.isEmpty() ? '"' : quote[0]);
    }
    return columns;
}

// What a piece of XML says, without the names of the elements around it:
//     Person sex=M, Family Müller, Given Anna
// A piece that isn't well-formed fails the test.
inline QStringList ReadXML(const QString& piece) {
    QXmlStreamReader xml("<piece>" + piece + "</piece>");
    xml.readNextStartElement();
    QStringList elements;
    QString text;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isStartElement()) {
            QString element = xml.name().toString();
            for (const QXmlStreamAttribute& attribute : xml.attributes()) {
                element += ' ' + attribute.name().toString() + '=' + attribute.value().toString();
            }
            elements << element;
            text.clear();
        } else if (xml.isCharacters()) {
            text += xml.text();
        } else if (xml.isEndElement() && !text.trimmed().isEmpty()) {
            elements.last() += ' ' + text;
            text.clear();
        }
    }
    EXPECT_FALSE(xml.hasError()) << xml.errorString().toStdString() << " in\n"
                                 << piece.toStdString();
    return elements;
}
