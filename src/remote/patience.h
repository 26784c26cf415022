#pragma once

#include <chrono>

// After so long without a sign of the answer to a question, the program looks whether the hotel can be reached.
extern std::chrono::milliseconds silence;
