// Deletes relay competitions.
#pragma once

#include "data/OLWKLoeschen.h"

class TQVWKLoeschenForm : public TOLWKLoeschenForm {
public:
    explicit TQVWKLoeschenForm(QWidget* owner);

protected:
    void InitForm() override;
};
