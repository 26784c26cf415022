#pragma once

#include "hotel/report/report.h"

#include <optional>

// A value that a report needs, such as a date.
struct ReportParamDescriptor
{
    QString paramName;
    QString className; // type of the value, or class of its input field
    QString label;
    QString defaultValue;                // null if there is no default
    bool isPrompt = true;                // the user has to enter the value
    QMap<QString, QString> properties{}; // further settings of the input field
};
using ReportParamDescriptors = QList<ReportParamDescriptor>;

// Parses the definition of a report. It is either XML or a short script such as:
//     REPORT(parameterDialog="EditBizDateDialog"){
//     parameter(name=BIZ_DATE, class=java.util.Date, description=Date, isForPrompting=true);
//     ... }
// In XML, the same parameter is:
//     <parameter name="BIZ_DATE" class="java.util.Date" isForPrompting="true">
//         <parameterDescription>Date</parameterDescription>
//     </parameter>
namespace ReportUtil {

bool isScriptDefinition(const QString &definition);
// Returns the statements between the braces of a script. They are separated by ";".
QStringList splitScriptIntoStatements(const QString &definition);
// Returns the parameters of a script that the user has to enter.
ReportParamDescriptors getParametersForSimpleScript(const QString &definition);
// Returns the `parameterDialog` of a script, or an empty text for the standard dialog.
QString getParamterDialogClazzForSimpleScript(const QString &definition);
// Returns the parameters of an XML definition that the user has to enter, or nothing if it isn't valid XML.
std::optional<ReportParamDescriptors> getParameters(const QString &design);

struct ParameterPromptData
{
    ReportParamDescriptors parameters;
    QString dialogClass; // class name of the dialog
};
// Returns the parameters that the user has to enter before the report is created, and the dialog for them. The list of
// parameters may be empty. Returns nothing if the definition can't be parsed.
std::optional<ParameterPromptData> parameterDialogSettings(const ReportCenter &report);

// Convert a report's definition to the contents of an export file, and back. definitionFromXml() returns nothing if
// the file isn't valid XML.
QString definitionToXml(const ReportCenter &report);
std::optional<ReportCenter> definitionFromXml(const QByteArray &file);

} // namespace ReportUtil

namespace StringHelper {
// Returns the index of the closing delimiter, or -1 if there is none. `start` is the index after the opening one.
// Nested delimiters are skipped.
int getEndDelimiterIndex(const QString &text, int start, QChar open, QChar close);
// Returns the text between the first opening delimiter and its closing one. In a report script, a keyword precedes the
// opening delimiter, as in "parameter(...)". So if the text begins with the delimiter, returns an empty string.
QString between(const QString &text, QChar open, QChar close);
} // namespace StringHelper
