// Pieces of IOF XML documents, each tag or element on a line of its own:
//
//     TXMLWriter xml;
//     xml.Begin("Name");
//     xml.Value("Family", r.NachName);
//     xml.End();
//
// What the values hold never breaks the document: see XMLEscape.
#pragma once

#include "framework/basics/XMLAllg.h"

class TXMLWriter {
public:
    void Begin(const QString& name, const XMLAttributes& attributes = {});
    void End(); // of the element begun last
    void Value(const QString& name, const QString& value, const XMLAttributes& attributes = {});
    // Nothing for an empty value.
    void ValueIfAny(const QString& name, const QString& value,
                    const XMLAttributes& attributes = {});
    // A comment stands inside the element.
    void EmptyElement(const QString& name, const XMLAttributes& attributes = {},
                      const QString& comment = {});
    void Lines(const QString& lines) { text_ += lines; } // written already

    // With a line break at the end, or without one, as whole records are handed over.
    const QString& Text() const { return text_; }
    QString TextWithoutLineEnd() const;

private:
    void AppendTagStart(const QString& name, const XMLAttributes& attributes);

    QString text_;
    QStringList open_;
};
