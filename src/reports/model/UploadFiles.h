// The files that an output has written, in that order: what is uploaded or e-mailed afterwards.
#pragma once

#include <QStringList>

#include <vector>

struct TUploadFile {
    static constexpr int KeinHeader = -1; // the whole report, a main page, a style sheet

    QString FileName;
    // Of the header line in ZeilenListe whose group the file holds. The order of the files doesn't
    // tell it: a group may have no file, or several.
    int HeaderIndex = KeinHeader;

    bool operator==(const TUploadFile&) const = default;
};

class TUploadFiles : public std::vector<TUploadFile> {
public:
    void Add(const QString& fileName, int headerIndex = TUploadFile::KeinHeader) {
        push_back({fileName, headerIndex});
    }
    QStringList Names() const {
        QStringList names;
        for (const TUploadFile& file : *this) names += file.FileName;
        return names;
    }
};
