#include "engine/maintenance/TablesTest.cpp"
