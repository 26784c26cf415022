#pragma once

// What makes dates and long lists quick; before anything else.
void prepareProcess();
