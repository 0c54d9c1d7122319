#pragma once

#include "data/dialogs/OLWKLoeschen.h"

class TOLArchivLoeschenForm : public TOLWKLoeschenForm {
public:
    explicit TOLArchivLoeschenForm(QWidget* owner);

protected:
    void InitForm() override;
};
