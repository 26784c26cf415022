#pragma once

// Keeps keys and mouse from the whole program while the server works on something that the user asked for.
namespace FullScreenMask {
void start();
bool hasMask();
} // namespace FullScreenMask
