#include "local/codes/code_tables.h"

#include "local/codes/table_types.h"
#include "local/codes/unused_tables.h"
#include "local/codes/work_sheet.h"

#include "moc_code_tables.cpp"

RECORDS(CodeCache, CodeDictionary, CodeBrief, SysExtraId)

const QList<const RecordType *> &codeTableTypes()
{
    static const auto tables = registerTableTypes<CodeArticle, CodeBankcardLink, CodeBase, CodeCountry, CodePackage,
                                                  CodeReason, CodeTransaction, CardLevel, DoorcardDevice, PhoneExtno,
                                                  RoomType, SysHelp, SysListMeta, SysOption, TranslateTable>() +
                               workSheetTableTypes() + downloadedButUnusedTableTypes();
    return tables;
}

// Never read. Registers the tables when the program starts.
static const auto registeredCodeTableTypes = codeTableTypes();
