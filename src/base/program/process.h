#pragma once

#include <QString>

// Sets time zone, display platform and memory allocation. Must be called first.
void configureEnvironment();

// Returns the arguments in one line, and hides passwords ("-p=...") from the process list.
QString readArguments(int argc, char **argv);

// Whether the process is an instance of Mivo. A stored process id may meanwhile belong to another program.
bool isMivoProcess(qint64 pid);
