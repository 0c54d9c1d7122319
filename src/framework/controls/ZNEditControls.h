// All controls in which people enter or choose values.
#pragma once

#include "framework/controls/ZNCheckCombobox.h"
#include "framework/controls/ZNDateEdit.h"
#include "framework/controls/ZNListbox.h"
#include "framework/controls/ZNMemo.h"
#include "framework/controls/ZNNumberEdit.h"
#include "framework/controls/ZNSettingCombos.h"
#include "framework/controls/ZNSpinEdit.h"
#include "framework/controls/ZNWKZeitEdit.h"
