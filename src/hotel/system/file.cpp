/*
 * Compiles the moc code of the upload records and hands both to RECORDS.
 */
#include "hotel/system/file.h"

#include "moc_file.cpp"

RECORDS(UploadFile, UploadFileLog)
