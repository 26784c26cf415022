#include "local/codes/code_tables.h"

#include "local/codes/table_types.h"
#include "local/codes/unused_tables.h"
#include "local/codes/work_sheet.h"

#include "moc_code_tables.cpp"

// These records have no synchronised table. codeTableTypes() registers all others.
RECORDS(CodeCache, CodeDictionary, CodeBrief, SysExtraId)

const QList<const RecordType *> &codeTableTypes()
{
    static const auto tables = registerTableTypes<CodeArticle, CodeBankcardLink, CodeBase, CodeCountry, CodePackage,
                                                  CodeReason, CodeTransaction, CardLevel, DoorcardDevice, PhoneExtno,
                                                  RoomType, SysHelp, SysListMeta, SysOption, TranslateTable>() +
                               workSheetTableTypes() + downloadedButUnusedTableTypes();
    return tables;
}

// Only calls the function when the program starts, so that the tables are registered. The constant is never read.
static const auto registeredCodeTableTypes = codeTableTypes();
