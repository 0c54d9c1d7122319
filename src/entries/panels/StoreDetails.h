#pragma once

#include "data/rules/TableChanges.h"

class QWidget;

// Runs a change in one transaction. What fails is told and aborts.
void StoreDetails(QWidget* owner, const std::vector<TOwnTable*>& tables,
                  const std::function<void()>& store);
