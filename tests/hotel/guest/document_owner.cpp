/*
 * Checks how DocumentOwner::find chooses a place for the holder of a document that was just read:
 * a line that is already in the form, a new line, or a question to the user. Small builders make
 * the document holder and the guest lines, and a table pairs them with the expected action and
 * line index. One loop then passes each row to the function under test. The named guests at the
 * top of the slot are shared between rows, so changing one of them can alter several cases at
 * once.
 */
#include "hotel/guest/document_owner.h"

#include <QTest>

using enum DocumentOwner::Action;
using enum FactSource;

class DocumentOwnerTest : public QObject
{
    Q_OBJECT

    static MasterGuest createPerson(const char *name, const char *idNo = "")
    {
        MasterGuest person;
        person.name = name;
        person.idNo = idNo;
        return person;
    }
    // One source stands for the whole line, but the number only gets it when there is a number.
    // For example, createGuest(Booking, "Cy Cole") has a booked name, while its idNoSource stays
    // FormDefault. Of the sources, only ScannedOrSelected marks the document as scanned. The
    // number is tested through its first character, so pass an empty string, not null, for a guest
    // without one.
    static DocumentOwnerCandidate createGuest(FactSource by, const char *name, const char *idNo = "")
    {
        return {.dataInForm = createPerson(name, idNo),
                .nameSource = by,
                .idNoSource = *idNo ? by : FormDefault,
                .isDocumentScanned = by == ScannedOrSelected};
    }
    // Takes a pointer to a member, so that a table row can set a bool of the candidate inline. The
    // guest is passed by value, so shared guests such as ann keep their own flags. Calls can be
    // nested to set two flags, as in the row "typed guest has another name".
    static DocumentOwnerCandidate withFlag(DocumentOwnerCandidate guest, bool DocumentOwnerCandidate::*mark)
    {
        guest.*mark = true;
        return guest;
    }

private Q_SLOTS:
    void scannedDocumentIsAssignedToOwner()
    {
        // emptyGuest has neither name nor number, and both of its sources are FormDefault, so the
        // rows treat it as a free line. With {ann, emptyGuest}, Bo's document goes to index 1, but
        // with {ann} alone a guest must be added.
        const auto emptyGuest = createGuest(FormDefault, ""), ann = createGuest(ScannedOrSelected, "Ann Able", "P1"),
                   bo = createGuest(ScannedOrSelected, "Bo Berg", "P2");
        // The flag makes the difference here. A booked line with a name and a number normally
        // leads to a question, as in "friend of a booker with a document", but a booker who also
        // has other rooms gives up this line to Bo without one.
        const auto groupBooker =
            withFlag(createGuest(Booking, "Lake Tours", "P7"), &DocumentOwnerCandidate::hasOtherRooms);
        // Only Ann's name is known, but the user must agree before another guest replaces her.
        const auto annCheckedInByName =
            withFlag(createGuest(Booking, "Ann Able"), &DocumentOwnerCandidate::mustAskBeforeReplacement);
        // The form shows Bo while the saved data still names Ann. When Ann's document is read
        // later, she must be added, and Cy Cole's line stays free for him. Without savedData, the
        // row would look like "colleague of an expected guest", where the second line is assigned.
        auto boInsteadOfAnn = bo; // Ann has booked, but Bo has come instead
        boInsteadOfAnn.savedData = createPerson("Ann Able");
        auto guestWithMobile = createGuest(UserInput, "Zhou Min");
        // The number is both required and missing, which alone would let a scanned document take
        // the line, as in "typed guest has another name". The typed mobile shows that the line
        // describes a real person, so Bo is added beside Zhou Min.
        guestWithMobile.requiresIdNoForCheckIn = guestWithMobile.isRequiredIdNoMissing =
            guestWithMobile.hasTypedMobile = true;
        // This is a copy because ann herself must stay without a birthday. Her second document, P9
        // instead of P1, only leads to a question while no birthday confirms her.
        auto annWithBirthday = ann;
        annWithBirthday.dataInForm.birth = QDate(1988, 3, 12).startOfDay();
        // Same person as ann, but with the name reversed and in capitals, and with another number.
        // The birthday is taken from annWithBirthday, so the two cannot drift apart, and the equal
        // dates turn the question into AssignToGuest.
        auto passport = createPerson("ABLE ANN", "P9");
        passport.birth = annWithBirthday.dataInForm.birth;
        // name2 holds the Latin spelling that a typed "Zhou Min" is compared with. The row "typed
        // in pinyin, or a child" leaves it out, and then the match is too weak to assign the
        // document without asking.
        auto zhouMin = createPerson("周敏", "P3");
        zhouMin.name2 = "Zhou Min";
        // The order of the members must match both the rows and the structured binding in the loop
        // below. Rows that expect AddGuest give index 0, and this is compared too, so find must
        // also return 0 there.
        const struct
        {
            const char *caseName;
            QList<DocumentOwnerCandidate> guests;
            MasterGuest documentHolder;
            DocumentOwner expected;
            int shownGuestIndex = 0;
        } cases[] = {
            {"first guest", {emptyGuest}, createPerson("Ann Able", "P1"), {AssignToGuest, 0}},
            {"document read twice", {bo, ann}, createPerson("Ann Able", "P1"), {AssignToGuest, 1}},
            {"second guest", {ann}, createPerson("Bo Berg", "P2"), {AddGuest, 0}},
            {"empty line for the second guest", {ann, emptyGuest}, createPerson("Bo Berg", "P2"), {AssignToGuest, 1}},
            {"second of two empty lines is shown",
             {emptyGuest, emptyGuest},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 1},
             1},
            {"empty line beside an expected guest",
             {ann, createGuest(Booking, "Cy Cole"), emptyGuest},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 2}},
            {"colleague of an expected guest",
             {ann, createGuest(Booking, "Cy Cole")},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 1}},
            {"colleague of the booker",
             {createGuest(Booking, "Ann Able")},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 0}},
            {"friend of a booker with a document",
             {createGuest(Booking, "Ann Able", "P1")},
             createPerson("Bo Berg", "P2"),
             {AskUserToReplaceOrAdd, 0}},
            {"friend of a guest who is already here",
             {ann, createGuest(Booking, "Cy Cole", "P3")},
             createPerson("Bo Berg", "P2"),
             {AskUserToReplaceOrAdd, 1}},
            {"booker arrives second",
             {boInsteadOfAnn, createGuest(Booking, "Cy Cole")},
             createPerson("Ann Able", "P1"),
             {AddGuest, 0}},
            {"first of a group", {groupBooker}, createPerson("Bo Berg", "P2"), {AssignToGuest, 0}},
            {"friend of a guest checked in by name",
             {annCheckedInByName},
             createPerson("Bo Berg", "P2"),
             {AskUserToReplaceOrAdd, 0}},
            {"guest checked in by name", {annCheckedInByName}, createPerson("ABLE ANN", "P1"), {AssignToGuest, 0}},
            {"couple, the wife's document first",
             {createGuest(Booking, "Mr Berg"), createGuest(Booking, "Able")},
             createPerson("Ann Able", "P1"),
             {AssignToGuest, 1}},
            {"visitor of two guests in house",
             {createGuest(Stay, "Ann Able", "P1"), createGuest(Stay, "Tom")},
             createPerson("Bo Berg", "P2"),
             {AddGuest, 0}},
            {"friend of a guest without a document number",
             {withFlag(createGuest(Stay, "Amy"), &DocumentOwnerCandidate::isRequiredIdNoMissing)},
             createPerson("Bo Berg", "P2"),
             {AddGuest, 0}},
            {"beside a child", {createGuest(UserInput, "Tom")}, createPerson("Bo Berg", "P2"), {AddGuest, 0}},
            {"typed guest has another name",
             {withFlag(withFlag(createGuest(UserInput, "Bob"), &DocumentOwnerCandidate::requiresIdNoForCheckIn),
                       &DocumentOwnerCandidate::isRequiredIdNoMissing)},
             createPerson("BERG ROBERT", "P2"),
             {AssignToGuest, 0}},
            {"friend of a guest with a typed phone", {guestWithMobile}, createPerson("Bo Berg", "P2"), {AddGuest, 0}},
            {"friend of a guest whose document was requested",
             {withFlag(guestWithMobile, &DocumentOwnerCandidate::isScanTarget)},
             createPerson("Bo Berg", "P2"),
             {AddGuest, 0}},
            {"typed in pinyin", {guestWithMobile}, zhouMin, {AssignToGuest, 0}},
            {"typed in pinyin, or a child",
             {createGuest(UserInput, "Zhou Min")},
             createPerson("周敏", "P3"),
             {AskUserToReplaceOrAdd, 0}},
            {"typed in pinyin with a slip", {createGuest(UserInput, "Zhou Mn")}, zhouMin, {AskUserToReplaceOrAdd, 0}},
            {"beside a guest typed in pinyin", {createGuest(UserInput, "Zhang Wei")}, zhouMin, {AddGuest, 0}},
            {"relative of the booker, second line is shown",
             {createGuest(Booking, "周先生"), emptyGuest},
             zhouMin,
             {AssignToGuest, 1},
             1},
            {"card left on the reader",
             {withFlag(ann, &DocumentOwnerCandidate::isIdNoUsedInOtherRoom)},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 0}},
            {"typing error in the name",
             {ann, createGuest(UserInput, "Bo Borg")},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 1}},
            {"booked name has a character of the same sound",
             {createGuest(Booking, "张伟"), createGuest(Booking, "陈晶")},
             createPerson("陈静", "P3"),
             {AssignToGuest, 1}},
            {"typed name has a character of the same sound",
             {ann, withFlag(createGuest(UserInput, "郑玮"), &DocumentOwnerCandidate::requiresIdNoForCheckIn)},
             createPerson("郑伟", "P3"),
             {AssignToGuest, 1}},
            {"brother with the same family name",
             {ann, createGuest(UserInput, "王伟")},
             createPerson("王强", "P3"),
             {AskUserToReplaceOrAdd, 1}},
            {"name is still being typed",
             {withFlag(createGuest(UserInput, "Ch"), &DocumentOwnerCandidate::isNameBeingTyped)},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 0}},
            {"while a name is corrected",
             {withFlag(ann, &DocumentOwnerCandidate::isNameBeingTyped)},
             createPerson("Bo Berg", "P2"),
             {AddGuest, 0}},
            {"document was requested",
             {withFlag(createGuest(UserInput, "Robert"), &DocumentOwnerCandidate::isScanTarget), emptyGuest},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 0}},
            {"document was requested for a mistyped number",
             {withFlag(createGuest(UserInput, "", "P3"), &DocumentOwnerCandidate::isScanTarget)},
             createPerson("Bo Berg", "P2"),
             {AssignToGuest, 0}},
            {"new passport", {createGuest(Stay, "Ann Able", "P0")}, createPerson("ABLE ANN", "P1"), {AssignToGuest, 0}},
            {"second document of the same guest", {ann}, createPerson("ABLE ANN", "P9"), {AskUserToReplaceOrAdd, 0}},
            {"second document of the same guest, with the birthday", {annWithBirthday}, passport, {AssignToGuest, 0}},
            {"second document of the same guest, empty line is shown",
             {ann, emptyGuest},
             createPerson("ABLE ANN", "P9"),
             {AskUserToReplaceOrAdd, 0},
             1},
            {"guests had each other's document number",
             {bo, withFlag(createGuest(Stay, "Ann", "P2"), &DocumentOwnerCandidate::isHolderWithSwappedIdNo)},
             createPerson("ANN", "P2"),
             {AssignToGuest, 1}},
        };
        for (const auto &[caseName, guests, documentHolder, expected, shownGuestIndex] : cases) {
            const auto owner = DocumentOwner::find(documentHolder, guests, shownGuestIndex);
            // The case name is printed on failure. QVERIFY2 then leaves the slot, so the rows
            // after a failing one are not run.
            QVERIFY2(owner.action == expected.action && owner.guestIndex == expected.guestIndex, caseName);
        }
    }
};

QTEST_GUILESS_MAIN(DocumentOwnerTest)
#include "document_owner.moc"
