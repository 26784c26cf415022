#include "local/resource_util.h"

#include "base/program/config.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "remote/fake_http_server.h"

#include <QTemporaryDir>

class ResourceUtilTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    FakeHttpServer server;
    QHash<QByteArray, QByteArray> fileContentsByPath;

    static QByteArray createFileEntry(const QByteArray &name, const QByteArray &version, const QByteArray &url,
                                      const QByteArray &folder = {})
    {
        return "<file><name>" + name + "</name><version>" + version + "</version><dirname>" + folder +
               "</dirname><url>" + url + "</url></file>";
    }
    // Returns the updated files, each with the progress in percent.
    QStringList syncFiles(const QByteArray &version, const QByteArray &entries)
    {
        fileContentsByPath["/mivo/resource.xml"] = "<r version='" + version + "'>" + entries + "</r>";
        auto &util = ResourceUtil::getInstance();
        QSignalSpy checked(&util, &UpdateStep::updateCheckFinished), updated(&util, &UpdateStep::updateSucceeded),
            progress(&util, &UpdateStep::updateProgressChanged);
        util.check();
        (void)QTest::qWaitFor([&] { return !checked.isEmpty(); }, 60000);
        util.update();
        (void)QTest::qWaitFor([&] { return !updated.isEmpty(); }, 60000);
        QStringList updatedFiles;
        for (const auto &step : progress)
            updatedFiles << step[1].toString() + ' ' + step[0].toString();
        return updatedFiles;
    }
    static QString content(const QString &name)
    {
        QFile file(ResourceUtil::getInstance().getFile(name));
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        LoadConfig::load();
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, "H&1");
        server.createReply = [this](const QByteArray &head, const QByteArray &) {
            const auto address = head.split(' ')[1];
            return fileContentsByPath.contains(address) ? FakeHttpServer::response(fileContentsByPath[address])
                                                        : FakeHttpServer::response("", "404 No");
        };
        ResourceUtil::getInstance().remoteResourceXmlUrl = server.url("mivo/resource.xml");
    }

    void filesAreSyncedWithServer()
    {
        fileContentsByPath["/mivo/logo.png"] = "one";
        fileContentsByPath["/varomivo/own?hotelCode=H%261"] = "ours";
        const auto hotelFile = createFileEntry("own.txt", "auto", "own?hotelCode=");
        const auto missingFile = createFileEntry("en_US.xml", "1", "missing.xml");
        QCOMPARE(syncFiles("1", createFileEntry("logo.png", "1", "logo.png", "pictures") + hotelFile + missingFile +
                                    createFileEntry("../../evil", "1", "logo.png") +
                                    createFileEntry("evil", "1", "logo.png", "..")),
                 QStringList({"logo.png 33", "own.txt 66", "en_US.xml 100"}));
        QVERIFY(QFile::exists(temporaryFolder.filePath("assets/mivo/pictures/logo.png")));
        QVERIFY(!QFile::exists(temporaryFolder.filePath("evil")) &&
                !QFile::exists(temporaryFolder.filePath("assets/evil")));
        QCOMPARE(content("own.txt"), "ours");
        QVERIFY(content("en_US.xml").contains("<Strings>")); // falls back to the built-in texts

        // The same version needs no update. A new version fetches files that changed, that failed before, or whose
        // version is "auto".
        QCOMPARE(ResourceUtil::getInstance().force, true);
        ResourceUtil::getInstance().check();
        QSignalSpy checked(&ResourceUtil::getInstance(), &UpdateStep::updateCheckFinished);
        QVERIFY(checked.wait(60000));
        QVERIFY(!ResourceUtil::getInstance().available);
        fileContentsByPath["/mivo/missing.xml"] = "<Strings/>";
        fileContentsByPath.remove("/varomivo/own?hotelCode=H%261");
        QCOMPARE(syncFiles("2", createFileEntry("logo.png", "1", "logo.png", "pictures") + hotelFile + missingFile),
                 QStringList({"own.txt 66", "en_US.xml 100"}));
        QCOMPARE(content("en_US.xml"), "<Strings/>");
        QCOMPARE(content("own.txt"), "ours"); // the previous copy is kept

        // Files that the server no longer lists are deleted, except for the texts, which may contain the hotel's own
        // wording.
        syncFiles("3", createFileEntry("logo.png", "1", "logo.png", "pictures"));
        QCOMPARE(content("own.txt"), "");
        QCOMPARE(content("en_US.xml"), "<Strings/>");
        QCOMPARE(content("logo.png"), "one");

        // Another hotel must not show this hotel's logo, even if both files have the same version.
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, "H2");
        QCOMPARE(content("logo.png"), "");
        QVERIFY(content("en_US.xml").contains("<Strings>"));
        fileContentsByPath["/mivo/logo.png"] = "two";
        syncFiles("3", createFileEntry("logo.png", "1", "logo.png", "pictures"));
        QCOMPARE(content("logo.png"), "two");
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, "H&1");
    }

    void unreadableListingIsReported()
    {
        fileContentsByPath["/mivo/resource.xml"] = "<r version='3'><file>";
        QSignalSpy fault(&ResourceUtil::getInstance(), &UpdateStep::updateCheckFailed);
        ResourceUtil::getInstance().check();
        QVERIFY(fault.wait(60000));
    }
};

QTEST_GUILESS_MAIN(ResourceUtilTest)
#include "resource_util.moc"
