#include "engine/sql/StatementManagerTest.cpp"
