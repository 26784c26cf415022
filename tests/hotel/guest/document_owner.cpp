#include "hotel/guest/document_owner.h"

#include <QTest>

using enum FactSource;

class DocumentOwnerTest : public QObject
{
    Q_OBJECT

    static MasterGuest person(const char *name, const char *idNo = "")
    {
        MasterGuest person;
        person.name = name;
        person.idNo = idNo;
        return person;
    }
    static PresentGuest guest(FactSource by, const char *name, const char *idNo = "")
    {
        return {.person = person(name, idNo),
                .nameSource = by,
                .idNoSource = *idNo ? by : FormDefault,
                .isDocumentScanned = by == ReportDocument};
    }
    static PresentGuest with(PresentGuest guest, bool PresentGuest::*mark)
    {
        guest.*mark = true;
        return guest;
    }

private Q_SLOTS:
    void scannedDocumentIsAssignedToOwner()
    {
        const auto nobody = guest(FormDefault, ""), ann = guest(ReportDocument, "Ann Able", "P1"),
                   bo = guest(ReportDocument, "Bo Berg", "P2");
        const auto group = with(guest(Booking, "Lake Tours", "P7"), &PresentGuest::hasOtherRooms);
        const auto letIn = with(guest(Booking, "Ann Able"), &PresentGuest::isReplacementRefused);
        auto instead = bo; // Bo stays in place of Ann, who booked
        instead.bookedGuest = person("Ann Able");
        auto reachable = guest(UserInput, "Zhou Min");
        reachable.requiresIdNo = reachable.isIdNoMissing = reachable.hasMobile = true;
        auto born = ann;
        born.person.birth = QDate(1988, 3, 12).startOfDay();
        auto passport = person("ABLE ANN", "P9");
        passport.birth = born.person.birth;
        auto zhouMin = person("周敏", "P3");
        zhouMin.name2 = "Zhou Min";
        const struct
        {
            const char *what;
            QList<PresentGuest> guests;
            MasterGuest read;
            const char *owner; // "theirs 1": guest 1 owns it, "asked 1": the user decides, "newcomers": a new guest
            int shown = 0;
        } cases[] = {
            {"first guest", {nobody}, person("Ann Able", "P1"), "theirs 0"},
            {"document read twice", {bo, ann}, person("Ann Able", "P1"), "theirs 1"},
            {"second guest", {ann}, person("Bo Berg", "P2"), "newcomers 0"},
            {"empty line for the second guest", {ann, nobody}, person("Bo Berg", "P2"), "theirs 1"},
            {"second of two empty lines is shown", {nobody, nobody}, person("Bo Berg", "P2"), "theirs 1", 1},
            {"empty line beside an expected guest",
             {ann, guest(Booking, "Cy Cole"), nobody},
             person("Bo Berg", "P2"),
             "theirs 2"},
            {"colleague of an expected guest", {ann, guest(Booking, "Cy Cole")}, person("Bo Berg", "P2"), "theirs 1"},
            {"colleague of the booker", {guest(Booking, "Ann Able")}, person("Bo Berg", "P2"), "theirs 0"},
            {"friend of a booker with a document",
             {guest(Booking, "Ann Able", "P1")},
             person("Bo Berg", "P2"),
             "asked 0"},
            {"friend of a guest who is already here",
             {ann, guest(Booking, "Cy Cole", "P3")},
             person("Bo Berg", "P2"),
             "asked 1"},
            {"booker arrives second", {instead, guest(Booking, "Cy Cole")}, person("Ann Able", "P1"), "newcomers 0"},
            {"first of a group", {group}, person("Bo Berg", "P2"), "theirs 0"},
            {"friend of a guest checked in by name", {letIn}, person("Bo Berg", "P2"), "asked 0"},
            {"guest checked in by name", {letIn}, person("ABLE ANN", "P1"), "theirs 0"},
            {"couple, the wife's document first",
             {guest(Booking, "Mr Berg"), guest(Booking, "Able")},
             person("Ann Able", "P1"),
             "theirs 1"},
            {"visitor of two guests in house",
             {guest(Stay, "Ann Able", "P1"), guest(Stay, "Tom")},
             person("Bo Berg", "P2"),
             "newcomers 0"},
            {"friend of a guest without a document number",
             {with(guest(Stay, "Amy"), &PresentGuest::isIdNoMissing)},
             person("Bo Berg", "P2"),
             "newcomers 0"},
            {"beside a child", {guest(UserInput, "Tom")}, person("Bo Berg", "P2"), "newcomers 0"},
            {"typed guest has another name",
             {with(with(guest(UserInput, "Bob"), &PresentGuest::requiresIdNo), &PresentGuest::isIdNoMissing)},
             person("BERG ROBERT", "P2"),
             "theirs 0"},
            {"friend of a guest with a typed phone", {reachable}, person("Bo Berg", "P2"), "newcomers 0"},
            {"friend of a guest whose document was requested",
             {with(reachable, &PresentGuest::isScanTarget)},
             person("Bo Berg", "P2"),
             "newcomers 0"},
            {"typed in pinyin", {reachable}, zhouMin, "theirs 0"},
            {"typed in pinyin, or a child", {guest(UserInput, "Zhou Min")}, person("周敏", "P3"), "asked 0"},
            {"typed in pinyin with a slip", {guest(UserInput, "Zhou Mn")}, zhouMin, "asked 0"},
            {"beside a guest typed in pinyin", {guest(UserInput, "Zhang Wei")}, zhouMin, "newcomers 0"},
            {"relative of the booker, second line is shown",
             {guest(Booking, "周先生"), nobody},
             zhouMin,
             "theirs 1",
             1},
            {"card left on the reader", {with(ann, &PresentGuest::isInOtherRoom)}, person("Bo Berg", "P2"), "theirs 0"},
            {"typing error in the name", {ann, guest(UserInput, "Bo Borg")}, person("Bo Berg", "P2"), "theirs 1"},
            {"booked name has a character of the same sound",
             {guest(Booking, "张伟"), guest(Booking, "陈晶")},
             person("陈静", "P3"),
             "theirs 1"},
            {"typed name has a character of the same sound",
             {ann, with(guest(UserInput, "郑玮"), &PresentGuest::requiresIdNo)},
             person("郑伟", "P3"),
             "theirs 1"},
            {"brother with the same family name", {ann, guest(UserInput, "王伟")}, person("王强", "P3"), "asked 1"},
            {"name is still being typed",
             {with(guest(UserInput, "Ch"), &PresentGuest::isNameBeingTyped)},
             person("Bo Berg", "P2"),
             "theirs 0"},
            {"while a name is corrected",
             {with(ann, &PresentGuest::isNameBeingTyped)},
             person("Bo Berg", "P2"),
             "newcomers 0"},
            {"document was requested",
             {with(guest(UserInput, "Robert"), &PresentGuest::isScanTarget), nobody},
             person("Bo Berg", "P2"),
             "theirs 0"},
            {"document was requested for a mistyped number",
             {with(guest(UserInput, "", "P3"), &PresentGuest::isScanTarget)},
             person("Bo Berg", "P2"),
             "theirs 0"},
            {"new passport", {guest(Stay, "Ann Able", "P0")}, person("ABLE ANN", "P1"), "theirs 0"},
            {"second document of the same guest", {ann}, person("ABLE ANN", "P9"), "asked 0"},
            {"second document of the same guest, with the birthday", {born}, passport, "theirs 0"},
            {"second document of the same guest, empty line is shown",
             {ann, nobody},
             person("ABLE ANN", "P9"),
             "asked 0",
             1},
            {"guests had each other's document number",
             {bo, with(guest(Stay, "Ann", "P2"), &PresentGuest::hasSwappedIdNo)},
             person("ANN", "P2"),
             "theirs 1"},
        };
        for (const auto &[caseName, guests, read, owner, shown] : cases) {
            const auto [answer, guest] = DocumentOwner::find(read, guests, shown);
            const char *const answers[] = {"theirs", "asked", "newcomers"};
            QVERIFY2(QString("%1 %2").arg(answers[answer]).arg(guest) == owner, caseName);
        }
    }
};

QTEST_GUILESS_MAIN(DocumentOwnerTest)
#include "document_owner.moc"
