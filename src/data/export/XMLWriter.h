// Writes parts of IOF XML documents, each tag or element on a line of its own:
//     TXMLWriter xml;
//     xml.Begin("Name");
//     xml.Value("Family", r.NachName);
//     xml.End();
//
// Values are escaped (XMLEscape).
#pragma once

#include "framework/basics/XMLAllg.h"

class TXMLWriter {
public:
    void Begin(const QString& name, const XMLAttributes& attributes = {});
    void End();
    void Value(const QString& name, const QString& value, const XMLAttributes& attributes = {});
    void ValueIfAny(const QString& name, const QString& value,
                    const XMLAttributes& attributes = {});
    // The comment is written inside the element.
    void EmptyElement(const QString& name, const XMLAttributes& attributes = {},
                      const QString& comment = {});
    void Lines(const QString& lines) { text_ += lines; } // adds lines that are XML already

    const QString& Text() const { return text_; }
    QString TextWithoutLineEnd() const;

private:
    void AppendTagStart(const QString& name, const XMLAttributes& attributes);

    QString text_;
    QStringList open_;
};
