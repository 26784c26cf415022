#pragma once

#include <QWidget>

// A catalogue of codes, as the hotel's settings offer it.
struct CodeCatalogue
{
    enum Kind { CodeBases, RoomFloors, RoomTypes, Rooms, Transactions, RsvTypes, Reasons, Interfaces };

    const char *code;    // the parent of its codes, where they stand in the general table
    const char *caption; // names it
    Kind kind;
    const char *condition = "1=1"; // of codes that share a list
};
const QList<CodeCatalogue> &codeCatalogues();

// The codes of one kind of catalogue, with the record of the selected one beside them.
class CodePage : public QWidget
{
    Q_OBJECT

public:
    static CodePage *make(CodeCatalogue::Kind kind);
    virtual void show(const CodeCatalogue &catalogue) = 0;
    // The chosen catalogue as it is now.
    virtual void reload() = 0;
};

// Charges that the night audit posts as room fees aren't for editing. The option names them, separated by commas.
QVariantList excludeRoomFees(QVariantList codes, const QString &option);
