#include "engine/transfer/UpgradeTest.cpp"
