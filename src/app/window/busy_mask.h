#pragma once

#include <chrono>

// Keeps keys and mouse from the whole program while the server works on something that the user asked for. When that
// takes long, the user can stop waiting.
namespace FullScreenMask {
void start(std::chrono::milliseconds patience = std::chrono::seconds(10));
bool hasMask();
} // namespace FullScreenMask
