#pragma once

#include "data/dialogs/OLWKLoeschen.h"

class TQVWKLoeschenForm : public TOLWKLoeschenForm {
public:
    explicit TQVWKLoeschenForm(QWidget* owner);

protected:
    void InitForm() override;
};
