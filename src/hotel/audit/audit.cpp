/*
 * Applies the RECORDS macro to the audit types and includes their moc code.
 */
#include "hotel/audit/audit.h"

#include "moc_audit.cpp"

RECORDS(AuditProcess, AuditStep, AuditResultDto, BizMonth, JieDaiDto)
