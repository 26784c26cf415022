#pragma once

#include <QString>

// What makes dates and long lists quick; before anything else.
void prepareProcess();

// What the program was started with, in one line. A password in it ("-p=") no longer stands in the list of processes
// then.
QString takeArguments(int argc, char **argv);

// Whether another one of this program runs under that number; it may have gone to something else since.
bool isRunning(qint64 program);
