#include "engine/filter/ExpressionFilterTest.cpp"
