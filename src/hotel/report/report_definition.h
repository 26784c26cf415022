#pragma once

#include "hotel/report/report.h"

#include <optional>

// A value that the user is asked for before a report runs.
struct ReportParamDescriptor
{
    QString paramName; // in the report
    QString className; // of its value, or the kind of its field
    QString label;
    QString defaultValue; // a missing text without one
    bool isPrompt = true;
    QMap<QString, QString> properties{}; // of its field
};
using ReportParams = QList<ReportParamDescriptor>;

// What the text of a report's definition says. It is a short script or an XML design:
//     REPORT(parameterDialog="EditBizDateDialog"){
//     parameter(name=BIZ_DATE, class=java.util.Date, description=Date, isForPrompting=true);
//     ... }
namespace ReportUtil {

bool isSimpleScript(const QString &definition);
// What stands between the braces, cut at each ";".
QStringList scriptStatements(const QString &definition);
ReportParams getParametersForSimpleScript(const QString &definition);
QString getParamterDialogClazzForSimpleScript(const QString &definition);
// Nothing for a text that is no XML.
std::optional<ReportParams> getParameters(const QString &design);

struct Prompt
{
    ReportParams parameters;
    QString dialog; // by its class name
};
// What to ask before the report runs; no parameters where nothing is. Nothing for a definition that can't be read.
std::optional<Prompt> parameterPrompt(const ReportCenter &report);

// A definition as a file of its own, and back. Nothing for a file that is no XML.
QString definitionFile(const ReportCenter &report);
std::optional<ReportCenter> readDefinitionFile(const QByteArray &file);

} // namespace ReportUtil

namespace StringHelper {
// Where the delimiter closes that opened just before the start; nothing above 0 when it doesn't.
int getEndDelimiterIndex(const QString &text, int start, QChar open, QChar close);
// What stands between the first one and the one that closes it; nothing when the text begins with it.
QString between(const QString &text, QChar open, QChar close);
} // namespace StringHelper
