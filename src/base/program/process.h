#pragma once

#include <QString>

// Sets time zone, display platform and memory allocation. Must be called before anything else in main().
void configureEnvironment();

// Returns the arguments in one line. Overwrites passwords ("-p=...") in `argv`, so that the process list doesn't show
// them.
QString readArgumentsThenErasePasswords(int argc, char **argv);

// Whether the process is an instance of Mivo. A stored process id may meanwhile belong to another program.
bool isMivoProcess(qint64 pid);
