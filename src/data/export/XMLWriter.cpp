/*
 * Builds XML by appending to one string. Begin puts the element's name on a stack and End takes it
 * off again, so elements close in reverse order. The other methods write complete elements and
 * leave the stack alone.
 */
#include "data/export/XMLWriter.h"

#include <QStringBuilder> // % joins without copies in between

static const QString LineEnd = "\r\n";

void TXMLWriter::AppendTagStart(const QString& name, const XMLAttributes& attributes) {
    text_ += '<' % name;
    for (const auto& [attribute, value] : attributes) {
        text_ += ' ' % attribute % "=\"" % XMLEscape(value) % '"';
    }
}

void TXMLWriter::Begin(const QString& name, const XMLAttributes& attributes) {
    AppendTagStart(name, attributes);
    text_ += '>' % LineEnd;
    open_ << name;
}

void TXMLWriter::End() {
    // Needs an open element: takeLast() must not be called on an empty list.
    text_ += "</" % open_.takeLast() % '>' % LineEnd;
}

void TXMLWriter::Value(const QString& name, const QString& value, const XMLAttributes& attributes) {
    AppendTagStart(name, attributes);
    text_ += '>' % XMLEscape(value) % "</" % name % '>' % LineEnd;
}

void TXMLWriter::ValueIfAny(const QString& name, const QString& value,
                            const XMLAttributes& attributes) {
    if (!value.isEmpty()) Value(name, value, attributes);
}

void TXMLWriter::EmptyElement(const QString& name, const XMLAttributes& attributes,
                              const QString& comment) {
    AppendTagStart(name, attributes);
    // The comment isn't escaped, and XML forbids "--" inside it.
    text_ += comment.isEmpty() ? "/>" : "><!-- " + comment + " -->" + XMLEndTag(name);
    text_ += LineEnd;
}

QString TXMLWriter::TextWithoutLineEnd() const {
    // Needs at least one line written, as chopped() must not remove more than there is.
    return text_.chopped(LineEnd.size());
}
