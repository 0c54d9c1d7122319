// Settings and readers for tests of exports.
#pragma once

#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/system/System.h"
#include "support/framework/Print.h"

#include <QCoreApplication>
#include <QXmlStreamReader>
#include <gtest/gtest.h>

// Sets semicolons, double quotes and German amounts. Tests may change these settings.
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

// Splits a line as the program's imports do.
inline QStringList ReadColumns(const QString& line) {
    const QString quote = GetCSVStringDelimiter();
    QStringList columns;
    for (int position = 0; position < line.size();) {
        columns << GetCSVField(line, position, GetCSVDelimiter(), quote.isEmpty() ? '"' : quote[0]);
    }
    return columns;
}

// Returns the attributes and texts of a piece of XML with the names of their elements:
//     Person sex=M, Family Müller, Given Anna
// Fails the test if the XML isn't well-formed.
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
