#include "hotel/report/report_definition.h"

#include <QTest>

// A report's definition lists the parameters that the user has to enter.
class ReportDefinitionsTest : public QObject
{
    Q_OBJECT

    static ReportCenter createReport(const QString &text, const QString &window = {})
    {
        ReportCenter report;
        report.code = " CASHIER ";
        report.descript = "收银员 <1> & \"2\"";
        report.repDefine = text;
        report.paramWin = window;
        return report;
    }

private Q_SLOTS:
    void definitionListsPrompts_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("prompts"); // the dialog and its fields
        const QString scriptBody =
            "{ parameter(name=DAY, class=java.util.Date, description=日期, isForPrompting=isTrue); "
            "parameter(name=ID, class=x, isForPrompting=false); parameter(name=A=B, NAME=Q, class=y, "
            "ISFORPROMPTING=true); print(1); }";
        QTest::newRow("script with a dialog")
            << "  report(title=\"a\", parameterDialog = \"EditMonthDialog\")" + scriptBody
            << "EditMonthDialog DAY:java.util.Date:日期 Q:y:";
        QTest::newRow("script without a dialog")
            << "REPORT(x=1)" + scriptBody << "EditParamDialog DAY:java.util.Date:日期 Q:y:";
        QTest::newRow("without braces") << "REPORT parameter(name=A, class=b, isForPrompting=true)"
                                        << "EditParamDialog";
        QTest::newRow("XML design")
            << "<d xmlns='urn:x'><parameter name='A' class='c' isForPrompting=' true '><property "
               "name='class' value='DateField'/><parameterDescription>日期</parameterDescription>"
               "</parameter><parameter name='B' class='c'/><parameter name='C' isForPrompting='TRUE'/>"
               "<parameter xmlns='urn:y' name='D'/><band><parameter name='E'/></band></d>"
            << "a.b.EditYearDialog A:DateField:日期 B:c:";
        QTest::newRow("neither script nor design") << "<d><parameter></d>"
                                                   << "nothing";
    }
    void definitionListsPrompts()
    {
        QFETCH(QString, text);
        QFETCH(QString, prompts);
        const auto prompt = ReportUtil::parameterDialogSettings(createReport(text, " a.b.EditYearDialog "));
        QStringList found{prompt ? prompt->dialogClass : "nothing"};
        if (prompt)
            for (const auto &parameter : prompt->parameters)
                found << parameter.paramName + ':' + parameter.className + ':' + parameter.label;
        QCOMPARE(found.join(' '), prompts);
    }

    void definitionSurvivesExportAndImport()
    {
        const auto report = createReport("<d a=\"&lt;\">x &amp; y\n</d>", "EditMonthDialog");
        const auto read = ReportUtil::definitionFromXml(ReportUtil::definitionToXml(report).toUtf8());
        QVERIFY(read);
        QCOMPARE(read->repDefine, report.repDefine);
        QCOMPARE(read->descript, report.descript);
        QCOMPARE(read->paramWin, report.paramWin);
        QVERIFY(!read->id.hasValue());

        const auto doublyEscaped =
            ReportUtil::definitionFromXml("<report><reportBody>&amp;lt;d/&amp;gt;</reportBody></report>");
        QCOMPARE(doublyEscaped->repDefine, "<d/>");
        QCOMPARE(ReportUtil::definitionFromXml("<other/>")->repDefine, "");
        QVERIFY(!ReportUtil::definitionFromXml("<report><reportBody></report>"));
        QVERIFY(!ReportUtil::definitionFromXml(""));
    }
};

QTEST_GUILESS_MAIN(ReportDefinitionsTest)
#include "report_definitions.moc"
