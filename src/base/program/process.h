#pragma once

#include <QString>

// What makes dates and long lists quick; before anything else.
void configureEnvironment();

// What the program was started with, in one line. A password in it ("-p=") no longer stands in the list of processes
// then.
QString readArguments(int argc, char **argv);

// Whether another one of this program runs under that number; it may have gone to something else since.
bool isMivoProcess(qint64 program);
