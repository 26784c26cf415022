#pragma once

#include <QWidget>

// A list of codes that the hotel defines in its settings, such as its floors or room types.
struct CodeCatalogue
{
    // Determines the fields of a code and how it is saved. Transactions are codes for charges and payments. Interfaces
    // connect a place in the hotel with the code that another system, such as the room control, uses for it.
    enum Kind { CodeBases, RoomFloors, RoomTypes, Rooms, Transactions, RsvTypes, DiscountReasons, Interfaces };

    // Identifies the catalogue. The catalogues of the kind CodeBases share a table on the server. In this table, each
    // code contains the code of its catalogue as the parent code.
    const char *code;
    const char *caption;
    Kind kind;
    const char *sqlCondition = "1=1"; // selects the catalogue's codes; by default, all codes of the server's list
};
const QList<CodeCatalogue> &codeCatalogues();

// Lists the codes of one catalogue, with a form for the selected code.
class CodePage : public QWidget
{
    Q_OBJECT

public:
    static CodePage *create(CodeCatalogue::Kind kind);
    virtual void show(const CodeCatalogue &catalogue) = 0;
    virtual void reload() = 0;
};

// Removes the codes for room fees, because the night audit posts these fees. `roomFeeCodes` are separated by commas.
QVariantList excludeRoomFeeCodes(QVariantList codes, const QString &roomFeeCodes);
