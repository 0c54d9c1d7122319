// Includes all controls in which users enter or choose values.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/edits/ZNCheckCombobox.h"
#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/controls/edits/ZNMemo.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNSettingCombos.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
