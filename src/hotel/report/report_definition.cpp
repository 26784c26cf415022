#include "hotel/report/report_definition.h"

#include "base/rows.h"
#include "hotel/staff/session.h"

#include <QXmlStreamReader>

int StringHelper::getEndDelimiterIndex(const QString &text, int start, QChar open, QChar close)
{
    int depth = 1;
    for (int i = start; i < text.size(); ++i) {
        if (text[i] == open)
            ++depth;
        else if (text[i] == close)
            --depth;
        if (depth == 0)
            return i;
    }
    return -1;
}

QString StringHelper::between(const QString &text, QChar open, QChar close)
{
    const int openingIndex = int(text.indexOf(open));
    const bool hasKeyword = openingIndex > 0; // such as "parameter" before "("
    const int begin = openingIndex + 1, end = getEndDelimiterIndex(text, begin, open, close);
    const bool isClosed = end != -1;
    return hasKeyword && isClosed ? text.mid(begin, end - begin) : QString();
}

namespace ReportUtil {

bool isScriptDefinition(const QString &definition)
{
    return definition.trimmed().startsWith(QLatin1String("REPORT"), Qt::CaseInsensitive);
}

QStringList splitScriptIntoStatements(const QString &definition)
{
    auto statements = StringHelper::between(definition, u'{', u'}').split(u';');
    for (auto &statement : statements)
        statement = statement.trimmed();
    return statements;
}

// Parses a statement such as "parameter(name=BIZ_DATE, class=java.util.Date)".
static ReportParamDescriptor parseScriptParameter(const QString &statement)
{
    ReportParamDescriptor parameter;
    parameter.isPrompt = false; // unless the script says otherwise; in XML, it is the other way round
    for (const auto &item : StringHelper::between(statement, u'(', u')').split(u',')) {
        const auto pair = item.split(u'=');
        if (pair.size() != 2)
            continue;
        const auto key = pair[0].trimmed().toUpper(), value = pair[1].trimmed();
        if (key == u"NAME")
            parameter.paramName = value;
        else if (key == u"CLASS")
            parameter.className = value;
        else if (key == u"DESCRIPTION")
            parameter.label = value;
        else if (key == u"ISFORPROMPTING")
            parameter.isPrompt = value.contains(QLatin1String("true"), Qt::CaseInsensitive);
    }
    return parameter;
}

ReportParamDescriptors getParametersForSimpleScript(const QString &definition)
{
    ReportParamDescriptors parameters;
    for (const auto &statement : splitScriptIntoStatements(definition)) {
        // Compares with 0, because a statement begins with "parameter", not with one of these words.
        const auto containsWord = [&](const char *word) { return statement.indexOf(QLatin1String(word)) > 0; };
        const bool isParameter = statement.startsWith(QLatin1String("parameter")) && containsWord("(") &&
                                 containsWord(")") && containsWord("name") && containsWord("class");
        if (!isParameter)
            continue;
        const auto parameter = parseScriptParameter(statement);
        if (parameter.isPrompt)
            parameters << parameter;
    }
    return parameters;
}

QString getParamterDialogClazzForSimpleScript(const QString &definition)
{
    QString name;
    for (const auto &item : StringHelper::between(definition, u'(', u')').split(u',')) {
        const auto entry = item.trimmed();
        if (!entry.startsWith(QLatin1String("parameterDialog")))
            continue;
        const auto quotedName = entry.section(u'=', 1).trimmed();
        const auto lengthWithoutQuotes = qMax(qsizetype(0), quotedName.size() - 2); // two quotes
        name = quotedName.mid(1, lengthWithoutQuotes);
    }
    return name;
}

static ReportParamDescriptor readParameter(QXmlStreamReader &xml)
{
    const auto header = xml.attributes();
    const auto isForPrompting = header.value(QLatin1String("isForPrompting")).trimmed();
    ReportParamDescriptor parameter{.paramName = header.value(QLatin1String("name")).toString(),
                                    .className = header.value(QLatin1String("class")).toString(),
                                    .label = QStringLiteral(""),
                                    .isPrompt = isForPrompting.isEmpty() || isForPrompting == u"true"};
    while (xml.readNextStartElement()) {
        const auto element = xml.name().toString();
        const auto attributes = xml.attributes();
        const auto text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (element == u"parameterDescription")
            parameter.label = text;
        else if (element == u"defaultValueExpression" && !text.trimmed().isEmpty() && text != u"null")
            parameter.defaultValue = text;
        else if (element == u"property") {
            const auto name = attributes.value(QLatin1String("name")).toString();
            const auto value = attributes.value(QLatin1String("value")).toString();
            if (name == u"class") // the input field, instead of the type of the value
                parameter.className = value;
            else
                parameter.properties[name] = value;
        }
    }
    return parameter;
}

std::optional<ReportParamDescriptors> getParameters(const QString &design)
{
    QXmlStreamReader xml(design.trimmed());
    ReportParamDescriptors parameters;
    if (xml.readNextStartElement()) {
        const auto rootNamespace = xml.namespaceUri().toString();
        while (xml.readNextStartElement()) {
            const bool isParameter = xml.name() == u"parameter" && xml.namespaceUri() == rootNamespace;
            if (!isParameter) {
                xml.skipCurrentElement();
                continue;
            }
            if (const auto parameter = readParameter(xml); parameter.isPrompt)
                parameters << parameter;
        }
    }
    if (xml.hasError())
        return {};
    return parameters;
}

std::optional<ParameterPromptData> parameterDialogSettings(const ReportCenter &report)
{
    const bool isScript = isScriptDefinition(report.repDefine);
    const auto parameters = isScript ? getParametersForSimpleScript(report.repDefine) : getParameters(report.repDefine);
    if (!parameters)
        return {};
    const auto ownDialog =
        (isScript ? getParamterDialogClazzForSimpleScript(report.repDefine) : report.paramWin).trimmed();
    const auto standardDialog = QStringLiteral("EditParamDialog");
    return ParameterPromptData{*parameters, ownDialog.isEmpty() ? standardDialog : ownDialog};
}

// The fields of a report in an export file, in this order. When a file is imported, the times in it are ignored.
static constexpr const char *exportedReportFields[] = {"repCategory", "code",           "aliasCode",  "licCode",
                                                       "descript",    "descriptEn",     "remark",     "allowAppcode",
                                                       "listSplit",   "paramWin",       "isHalt",     "isDispatch",
                                                       "createUser",  "createDatetime", "modifyUser", "modifyDatetime"};

QString definitionToXml(const ReportCenter &report)
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement(QLatin1String("report"));
    for (const auto *field : exportedReportFields)
        xml.writeAttribute(QLatin1String(field), valueToText(value(QVariant::fromValue(report), field)));
    xml.writeTextElement(QLatin1String("reportBody"), report.repDefine);
    xml.writeEndElement();
    return text;
}

std::optional<ReportCenter> definitionFromXml(const QByteArray &file)
{
    QXmlStreamReader xml(file);
    if (!xml.readNextStartElement())
        return {};
    auto report = QVariant::fromValue(createRecordWithHotelIds<ReportCenter>());
    for (const auto *field : exportedReportFields)
        if (!QByteArrayView(field).endsWith("Datetime"))
            setValue(report, field, xml.attributes().value(QLatin1String(field)).toString());
    QString body = QStringLiteral("");
    while (xml.readNextStartElement()) {
        if (xml.name() == u"reportBody")
            body = xml.readElementText(QXmlStreamReader::IncludeChildElements);
        else
            xml.skipCurrentElement();
    }
    if (xml.hasError())
        return {};
    // In some files, the XML in this field is escaped twice.
    if (body.trimmed().startsWith(QLatin1String("&lt;")))
        body.replace(QLatin1String("&lt;"), QLatin1String("<")).replace(QLatin1String("&gt;"), QLatin1String(">"));
    setValue(report, "repDefine", body);
    return report.value<ReportCenter>();
}

} // namespace ReportUtil
