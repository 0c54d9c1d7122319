#include "framework/grid/GridEditor.h"

#include "tables/dataset/FieldDef.h"

QString TGridEditProperties::DisplayText(const QVariant& value) const {
    return ValueAsText(value);
}
