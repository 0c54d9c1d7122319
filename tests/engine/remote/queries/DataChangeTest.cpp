#include "engine/sql/query/DataChangeTest.cpp"
