#include "engine/sql/query/SelectTest.cpp"
