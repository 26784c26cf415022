#include "method.h"

Method rows(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { return call.store.objects(sql, call.arguments); };
}

Method row(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { return call.store.objects(sql, call.arguments).value(0); };
}

Method cell(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { return call.store.cell(sql, call.arguments); };
}

Method change(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { call.store.run(sql, call.arguments); };
}
