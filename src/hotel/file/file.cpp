#include "hotel/file/file.h"

#include "moc_file.cpp"

RECORDS(UploadFile, UploadFileLog)
