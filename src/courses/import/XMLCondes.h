// Converts the courses of IOF XML course data into lines for the import.
//
// - Version 2.0.3 becomes records for BahnImportCSV.h. If a course has sections, these become its
//   parts, and their branches the variants. Otherwise its variations become variants in simple
//   mode.
// - Version 3.0 becomes lines for BahnImportV3.h. Spare controls come last.
#pragma once

#include "courses/import/XMLCourseData.h"
#include "framework/basics/ReservePosten.h"

class TXMLImportCondes : public TXMLImportCourseData {
public:
    using TXMLImportCourseData::TXMLImportCourseData;

    void Clear() override;
    void Finalize() override;

private:
    // Lengths are in metres.
    struct TBahn {
        QString Nr, Name, Family, Length, Climb, Start, Finish;
        QStringList Posten, RandomPosten;
        QStringList Kats; // "H21|2"
        QList<QStringList> Teile;
        int Sections = 0, MaxBranches = 0;
        bool IsSimple = true;
    };
    struct TTeilbahn {
        QString Id, Name;
        qint64 Length = 0;
        QStringList Posten;
    };
    struct TKatZuBahn {
        QString Family, CourseName, ClassId, ClassName;
        QStringList Legs;
    };

    static TElement TextAppendedToList(QStringList& list);
    TElement ReadCourseId();
    TElement ReadStartCode();

    // IOF XML 2.0.3
    TChild ReadDataChildV2(const TTag& tag) override;
    TChild ReadCourseChildV2(const TTag& tag);
    TChild ReadClassChild(const TTag& tag);
    TChild ReadVariationChild(const TTag& tag);
    TChild ReadSectionChild(const TTag& tag);
    TChild ReadBranchChild(const TTag& tag);
    TChild ReadCourseOrVariationChild(const TTag& tag);
    void AddKat(const QString& name, const QString& leg);
    void AddVariation();
    void AddBranch();
    void WriteCourseFromV2();

    // IOF XML 3.0
    TChild ReadRaceChild(const TTag& tag) override;
    TChild ReadControlChild(const TTag& tag);
    TChild ReadCourseChild(const TTag& tag);
    TChild ReadCourseControlChild(const TTag& tag);
    TChild ReadStartChild(const TTag& tag);
    TChild ReadFinishChild(const TTag& tag);
    TChild ReadAssignmentChild(const TTag& tag);
    TElement ReadCourseControl(const TTag& tag);
    void AddUnitsAsReservePosten();
    QString CodeOf(const QString& id) const { return codes_.value(id, id); }
    void AddReservePosten(const QString& code, const QString& reserve);
    void WriteBahnImportLine();
    void WriteKatBahnImportLine();

    TBahn Bahn;
    TTeilbahn Teilbahn;
    TKatZuBahn KatzuBahn;
    TReservePostenListe ReservePostenListe;
    QHash<QString, QString> families_; // by course name
    QHash<QString, QString> codes_;    // codes by control id, if the id is no number
    QString sectionId_;
    int branches_ = 0; // in the current section
    // The control being read. If it has several codes, all but the first are spare controls.
    QString controlId_;
    QStringList units_; // unit codes of the control being defined
    bool isRandom_ = false;
};
