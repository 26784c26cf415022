#pragma once

#include <chrono>

// Blocks the keyboard and the mouse while the user waits for a reply of the server. If that takes longer than
// `cancelOfferDelay`, the user can cancel the request.
namespace FullScreenMask {
void start(std::chrono::milliseconds cancelOfferDelay = std::chrono::seconds(10));
bool hasMask(); // whether the input is blocked
} // namespace FullScreenMask
