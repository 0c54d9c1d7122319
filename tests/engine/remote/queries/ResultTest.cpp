#include "engine/sql/query/ResultTest.cpp"
