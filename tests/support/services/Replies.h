// Creates lists in IOF XML 3.0, as the services send them.
#pragma once

#include <QByteArray>
#include <QStringList>

inline QByteArray IOFList(const QString& root, const QString& content,
                          const QString& creator = "Eventor") {
    return QString(R"(<?xml version="1.0" encoding="utf-8"?>)"
                   "\n"
                   R"(<%1 xmlns="http://www.orienteering.org/datastandard/3.0" iofVersion="3.0")"
                   R"( creator="%2">%3</%1>)")
        .arg(root, creator, content)
        .toUtf8();
}

// Numbers the classes from 1.
inline QByteArray ClassList(const QStringList& names) {
    QString classes;
    for (int i = 0; i < names.size(); ++i) {
        classes += QString("<Class><Id>%1</Id><Name>%2</Name><ShortName>%2</ShortName></Class>")
                       .arg(i + 1)
                       .arg(names[i]);
    }
    return IOFList("ClassList", classes);
}

// The abbreviation is an extension of the service ORIS.
inline QString Organisation(int id, const QString& name, const QString& abbreviation = {}) {
    return QString("<Organisation><Id>%1</Id><Name>%2</Name>"
                   "<Extensions><Abbreviation>%3</Abbreviation></Extensions></Organisation>")
        .arg(id)
        .arg(name, abbreviation);
}

inline QString PersonOf(const QString& id, const QString& family) {
    return QString(R"(<Person sex="F"><Id>%1</Id><Name><Family>%2</Family><Given>Kim</Given>)"
                   "</Name></Person>")
        .arg(id, family);
}

// Creates an entry of club 7, "Altdorf", in class 1, with the runner of leg 1.
inline QString TeamEntry(int id, const QString& entryTime = {}, const QString& runner = "Zeller") {
    return QString("<TeamEntry><Id>%1</Id><Name>Team %1</Name>%2<TeamEntryPerson>%3<Leg>1</Leg>"
                   "</TeamEntryPerson><Class><Id>1</Id><Name>H21</Name></Class>"
                   "<EntryTime>%4</EntryTime></TeamEntry>")
        .arg(id)
        .arg(Organisation(7, "Altdorf"), PersonOf({}, runner), entryTime);
}

inline QString Competitor(const QString& id, const QString& family) {
    return "<Competitor>" + PersonOf(id, family) + Organisation(7, "Altdorf") + "</Competitor>";
}
