#include "base/text/language.h"
#include "base/text/locale_files.h"

#include <QDirIterator>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QTest>

class LanguageFilesTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void allLanguagesHaveSameKeysAndPlaceholders_data()
    {
        QTest::addColumn<QString>("ending");
        QTest::addColumn<int>("minimumCount");
        QTest::newRow("texts before the login") << "_local.xml" << 133;
        QTest::newRow("texts after the login") << ".xml" << 3683;
    }
    void allLanguagesHaveSameKeysAndPlaceholders()
    {
        QFETCH(QString, ending);
        QFETCH(int, minimumCount);
        const auto chinese = LocaleFiles::texts("zh_CN" + ending);
        QVERIFY2(chinese.size() >= minimumCount, qPrintable(QString::number(chinese.size())));
        QStringList codes;
        for (const Locale &locale : LocaleFiles::locales()) {
            codes << locale.code;
            const auto texts = LocaleFiles::texts(locale.code + ending);
            QCOMPARE(texts.size(), chinese.size());
            for (qsizetype i = 0; i < texts.size(); ++i) {
                const auto &[key, text] = std::pair(texts[i].key, texts[i].text);
                QCOMPARE(key, chinese[i].key);
                QVERIFY2(!text.isEmpty(), qPrintable(locale.code + ' ' + key));
                QVERIFY2(placeholders(text) == placeholders(chinese[i].text),
                         qPrintable(locale.code + ' ' + key + ": " + text));
                QVERIFY2(parseListItemCodes(text) == parseListItemCodes(chinese[i].text),
                         qPrintable(locale.code + ' ' + key + ": " + text));
            }
        }
        QCOMPARE(codes, QStringList({"zh_CN", "zh_TW", "en_US", "ko_KR"}));
    }

    // Each line of words.txt contains a language, its preferred term, and the terms to avoid.
    void textsFollowGlossary()
    {
        QFile words("assets/language/words.txt");
        QVERIFY(words.open(QFile::ReadOnly));
        int count = 0;
        for (const auto &line : QString::fromUtf8(words.readAll()).split('\n')) {
            static const QRegularExpression lineFormat("^(\\w+) (\\S+) (\\S+)(?: (\\S+))?$");
            const auto rule = lineFormat.match(line);
            if (line.startsWith('#') || !rule.hasMatch())
                continue;
            ++count;
            const QRegularExpression avoidedTerm(rule.captured(3));
            QVERIFY2(avoidedTerm.isValid(), qPrintable(line));
            const auto exceptions = rule.captured(4).split(',');
            for (const auto *ending : {".xml", "_local.xml"})
                for (const auto &text : LocaleFiles::texts(rule.captured(1) + ending))
                    QVERIFY2(exceptions.contains(text.key) || !text.text.contains(avoidedTerm),
                             qPrintable(text.key + ": " + text.text + " -> " + rule.captured(2)));
        }
        QVERIFY(count > 15);
    }

    // Screens and server use exactly these codes.
    void codeListsAreComplete_data()
    {
        QTest::addColumn<QString>("codes");
        const QList<std::pair<const char *, const char *>> lists{
            {"analyse_arr", "R,Y"},
            {"resve_type_arr", "0,1,2,3"},
            {"handel_type_ary", ",F,T"},
            {"sta_ary", "ALL,I,A,O,X"},
            {"guest_type_ary", "ALL,F,G,D,M"},
            {"rep_types_ary", "MARKET,SOURCE,CHANNEL,RATECODE,RESTYPE"},
            {"rmty_build_floor", "T,F,B"},
            {"language_type_ary", "2,0,1"},
            {"code_pw_des_pwd_sms_arr", "PW,SMS"},
            {"desc_acc_code_2271_arr", "1,2,3"},
            {"code_u_desc_res_2161_arr", "U,R,I,Y,L,O,S"},
            {"cardSta_arr", "U,R,I,X,L,Y,O,S"},
            {"room_status_arr", "grp,zd,zdcs,vip,mem,msg,secrecy,com,long,hse,foreign,linkRoom,limit,tmp"},
            {"code_no_desc_guest_arr", "NO,COMPANY,GUEST"},
            {"cc_den_2243_arr", "C,A,S"},
            {"auto_2413_arr", "T,F"},
            {"value_lbl_2412_arr", "M,Y,Q,N"},
            {"basic:cashiers", "1,2,3,4"},
            {"basic:emergency_content_arr", "ol_sql_a.sql,ol_sql_b.sql,ol_sql_c.sql"},
        };
        for (const auto &[key, codes] : lists)
            QTest::newRow(key) << codes;
    }
    void codeListsAreComplete()
    {
        QFETCH(QString, codes);
        QStringList found;
        for (const QVariant &item : Language::itemsOfListText(QTest::currentDataTag())) {
            const auto fields = item.toMap();
            found << fields.value("code", fields.value("value")).toString();
        }
        QCOMPARE(found.join(','), codes);
    }

    void wordingsUsedInLogicAreUnchanged()
    {
        QCOMPARE(Language::textInAllLanguages("dateformat"), QStringList("YYYY-MM-DD"));
        QCOMPARE(Language::textInAllLanguages("clan"), QStringList("族"));
        QVERIFY(Language::textInAllLanguages("basic:login_success").contains("登录成功"));
        QVERIFY(Language::textInAllLanguages("basic:login_success").contains("Successful login"));
        for (const Locale &locale : LocaleFiles::locales()) {
            Language::setLocale(locale.code);
            // A card number in a remark follows one of these two labels. A search for the shorter label must find both.
            QVERIFY(Language::text("cardNo").startsWith(Language::text("cardNo_gridColumn")));
            QVERIFY(Language::text("unfold_d") != Language::text("fold_u"));
        }
    }

    void everyKeyInTheCodeHasAText()
    {
        QCOMPARE(findTextKeys(
                     "Language::text(x ? \"a\" : \"b\"); BasicLanguage::text(\"c\"); box->setText(\"free\");"
                     "setText(label(\"no\"), \"basic:d\"); setText(y, value(row, \"field\")); rejectField(z, \"A b\");"
                     "Column{Row{\"e\", field(a, \"no\")}, {\"f\", 1}}; column(\"rmno\", \"rmno_gridColumn\");"
                     "{\"field\", \"g\", new QLineEdit, {.check = required(\"h\"), .anyError = \"i\"}}"),
                 QStringList({"rmno_gridColumn", "g", "h", "i", "a", "b", "basic:c", "basic:d", "e", "f", "e"}));
        QStringList missing;
        QDirIterator files("src", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            QFile file(files.next());
            QVERIFY(file.open(QFile::ReadOnly));
            const auto keys = findTextKeys(QString::fromUtf8(file.readAll()));
            for (const QString &key : keys)
                if (!Language::hasText(key))
                    missing << file.fileName().section('/', -2) + ": " + key;
        }
        QVERIFY2(missing.isEmpty(), qPrintable(missing.join('\n')));
    }

private:
    // Returns the string literals that are text keys: in Language::text(...), setText(widget, ...) and the like, in
    // layouts, and in tables of fields and actions. Other keys are recognized by their ending.
    static QStringList findTextKeys(QString source)
    {
        static const QRegularExpression comment("^\\s*//.*$|\\s// .*$|/\\*.*?\\*/",
                                                QRegularExpression::MultilineOption);
        static const QRegularExpression keyContext(
            "(?<basic>Basic)?Language::(?:text|hasText|list|translations)\\("
            "|(?<setter>(?<![\\w.>:])(?:set(?:Text|Tip|Title|Placeholder)|rejectField|checkFields)\\()"
            "|(?<layout>\\b(?:Column|Row|Form)\\s*\\{)");
        static const QRegularExpression token("\"((?:[^\"\\\\]|\\\\.)*)\"|'.'|[(){},]");
        static const QRegularExpression keyFormat("^(basic:)?[A-Za-z]\\w*$");
        static const QRegularExpression keyWithKnownEnding(
            "\"(\\w+_(?:gridColumn|colon|label|lable|not_null|vy_\\w+))\"");

        static const QRegularExpression tableEntry(
            "(?:\\b(?:required|errorUnless)\\(|\\.(?:caption|question|emptyText|\\w*[tT]itle|\\w+(?:Error|Message|"
            "Reason|TextKey)) = "
            "|\\{(?:\"[\\w.]*\"|\\{\\}),\\s*(?=\"\\w+\",\\s*new\\b))\"((?:basic:)?\\w+)\"");

        static const QRegularExpression option("\\bisOptionOn\\([^)]*\\)"); // the server defines the names of options
        source.remove(comment).remove(option);
        QStringList keys;
        for (auto found = keyWithKnownEnding.globalMatch(source); found.hasNext();)
            keys << found.next().captured(1);
        for (auto found = tableEntry.globalMatch(source); found.hasNext();)
            keys << found.next().captured(1);
        for (auto found = keyContext.globalMatch(source); found.hasNext();) {
            const auto start = found.next();
            const int keyDepth = start.hasCaptured("layout") ? 0 : 1; // bracket depth at which a key is expected
            // For example, these are the values after each token of setText(label("no"), "key"):
            //     token     setText(  (  "no"  )  ,  "key"  )
            //     brackets  1         2  2     1  1  1      0
            //     commas    0         0  0     0  1  1      1
            // Only "key" is a key: it is outside the inner brackets, and after a comma. The last bracket ends the loop.
            // Row{"key", field(a, "no")} begins with a brace instead: brackets = 0, braces = 1. Its first key needs no
            // comma before it, so commas = 1.
            int brackets = keyDepth, braces = 1 - keyDepth, commas = start.hasCaptured("setter") ? 0 : 1;
            for (auto tokens = token.globalMatch(source, start.capturedEnd()); brackets + braces && tokens.hasNext();) {
                const auto next = tokens.next();
                const QString text = next.captured();
                brackets += (text == "(") - (text == ")");
                braces += (text == "{") - (text == "}");
                commas += text == "," && brackets == keyDepth;
                if (text.startsWith('"') && brackets == keyDepth && commas &&
                    keyFormat.match(next.captured(1)).hasMatch())
                    keys << (start.hasCaptured("basic") ? "basic:" : "") + next.captured(1);
            }
        }
        return keys;
    }

    static QSet<QString> placeholders(const QString &text)
    {
        static const QRegularExpression placeholder("\\{\\d+\\}");
        QSet<QString> result;
        for (auto found = placeholder.globalMatch(text); found.hasNext();)
            result << found.next().captured();
        return result;
    }
    // Returns the codes in a JSON list of texts, or nothing for any other text.
    static QStringList parseListItemCodes(const QString &text)
    {
        QStringList codes;
        const auto items = QJsonDocument::fromJson(text.toUtf8()).array();
        for (const QJsonValue &item : items)
            codes << item["code"].toVariant().toString() + item["value"].toString() + item.toObject().keys().join(' ');
        return codes;
    }
};

QTEST_GUILESS_MAIN(LanguageFilesTest)
#include "language_files.moc"
