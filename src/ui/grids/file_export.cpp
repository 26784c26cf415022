#include "ui/grids/file_export.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "hotel/folio/folio_summary.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QSaveFile>
#include <QStandardPaths>
#include <QUrl>
#include <QtEndian>
#include <zlib.h>

namespace {

// Creates a ZIP archive without compression. A spreadsheet file is such an archive.
class ZipArchiveWriter
{
public:
    void add(const QByteArray &name, const QByteArray &content)
    {
        const auto crc = crc32(0, reinterpret_cast<const Bytef *>(content.constData()), uInt(content.size()));
        // The date of the file doesn't matter. 33 is the first one that the format allows.
        constexpr quint16 zipVersion2 = 20, utf8Names = 0x800, uncompressed = 0, midnight = 0, january1st1980 = 33;
        constexpr quint16 noExtraField = 0, noComment = 0, firstDisk = 0, noInternalAttributes = 0;
        constexpr quint32 noExternalAttributes = 0;
        const quint32 position = quint32(bytesOfAddedFiles.size());
        const quint32 size = quint32(content.size()), compressedSize = size;
        // Each file is described twice: before its content, and in the directory at the end of the archive.
        const auto commonDescription =
            littleEndianBytes<quint16>({zipVersion2, utf8Names, uncompressed, midnight, january1st1980}) +
            littleEndianBytes<quint32>({quint32(crc), compressedSize, size}) +
            littleEndianBytes<quint16>({quint16(name.size()), noExtraField});
        const quint16 versionOfWriter = zipVersion2;
        directoryBytes += directoryEntrySignature + littleEndianBytes<quint16>({versionOfWriter}) + commonDescription +
                          littleEndianBytes<quint16>({noComment, firstDisk, noInternalAttributes}) +
                          littleEndianBytes<quint32>({noExternalAttributes, position}) + name;
        bytesOfAddedFiles += fileSignature + commonDescription + name + content;
        ++fileCount;
    }
    QByteArray bytes() const
    {
        constexpr quint16 thisDisk = 0, diskOfDirectory = 0, noComment = 0;
        const quint16 fileCountOnThisDisk = fileCount;
        return bytesOfAddedFiles + directoryBytes + endOfDirectorySignature +
               littleEndianBytes<quint16>({thisDisk, diskOfDirectory, fileCountOnThisDisk, fileCount}) +
               littleEndianBytes<quint32>({quint32(directoryBytes.size()), quint32(bytesOfAddedFiles.size())}) +
               littleEndianBytes<quint16>({noComment});
    }

private:
    template <class T>
    static QByteArray littleEndianBytes(std::initializer_list<T> values)
    {
        QByteArray bytes;
        for (const T value : values) {
            const T littleEndian = qToLittleEndian(value);
            bytes.append(reinterpret_cast<const char *>(&littleEndian), sizeof littleEndian);
        }
        return bytes;
    }

    // The ZIP format marks the beginning of each part with four bytes.
    static constexpr auto fileSignature = "PK\3\4", directoryEntrySignature = "PK\1\2",
                          endOfDirectorySignature = "PK\5\6";
    QByteArray bytesOfAddedFiles, directoryBytes;
    quint16 fileCount = 0;
};

QString createTextCellXml(QString text)
{
    text.removeIf([](QChar c) { return c < u' ' && c != u'\n' && c != u'\t'; }); // not allowed in XML
    return "<c t=\"inlineStr\"><is><t xml:space=\"preserve\">" + text.toHtmlEscaped() + "</t></is></c>";
}

// Adds the year to dates that the screen shows without it, because the file may still be read years later.
QString addYearToShortDate(const QString &text, const QDateTime &date)
{
    const bool isYearMissing = date.isValid() && text.startsWith(DateUtils::format(date, DateUtils::MM_DD));
    return isYearMissing ? DateUtils::format(date, "YYYY-") + text : text;
}

// Returns the files of a spreadsheet as a ZIP archive. `columnWidths` and `rows` are the XML elements of the only
// sheet.
QByteArray createSpreadsheetArchive(const QString &columnWidths, const QString &rows)
{
    const QByteArray xmlHeader = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";
    const QByteArray schemaBase = "http://schemas.openxmlformats.org/";
    const QByteArray contentTypePrefix = "application/vnd.openxmlformats-officedocument.spreadsheetml.";
    const QByteArray relationshipSchema = schemaBase + "officeDocument/2006/relationships";
    ZipArchiveWriter archive;
    archive.add(
        "[Content_Types].xml",
        xmlHeader + "<Types xmlns=\"" + schemaBase + "package/2006/content-types\">" +
            "<Default Extension=\"rels\" ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
            "<Override PartName=\"/xl/workbook.xml\" ContentType=\"" +
            contentTypePrefix + "sheet.main+xml\"/><Override PartName=\"/xl/sheet1.xml\" ContentType=\"" +
            contentTypePrefix + "worksheet+xml\"/></Types>");
    const auto relationshipsXml = [&](const QByteArray &type, const QByteArray &target) {
        return xmlHeader + "<Relationships xmlns=\"" + schemaBase +
               "package/2006/relationships\"><Relationship Id=\"r1\" Type=\"" + relationshipSchema + "/" + type +
               "\" Target=\"" + target + "\"/></Relationships>";
    };
    const QByteArray xmlNamespace = "xmlns=\"" + schemaBase + "spreadsheetml/2006/main\"";
    archive.add("_rels/.rels", relationshipsXml("officeDocument", "xl/workbook.xml"));
    archive.add("xl/_rels/workbook.xml.rels", relationshipsXml("worksheet", "sheet1.xml"));
    archive.add("xl/workbook.xml",
                xmlHeader + "<workbook " + xmlNamespace + " xmlns:r=\"" + relationshipSchema +
                    "\"><sheets><sheet name=\"Mivo\" sheetId=\"1\" r:id=\"r1\"/></sheets></workbook>");
    archive.add("xl/sheet1.xml", xmlHeader + "<worksheet " + xmlNamespace + "><cols>" + columnWidths.toUtf8() +
                                     "</cols><sheetData>" + rows.toUtf8() + "</sheetData></worksheet>");
    return archive.bytes();
}

} // namespace

QByteArray FileExportUtil::createSpreadsheetContent(const QVariantList &rows, const Grid &grid)
{
    const auto &model = *grid.model();
    QString widthsXml, rowsXml = "<row>"; // the first row contains the captions
    QList<int> exportedColumns;
    for (int column = 0; column < model.columnCount(); ++column) {
        if (model.columns[column].kind == GridColumn::SelectionCheckBox)
            continue;
        exportedColumns.append(column);
        constexpr double characterWidth = 7; // in points, on average
        const double widthInCharacters = grid.columnWidth(column) / Theme::currentScaleFactor() / characterWidth;
        widthsXml += QStringLiteral("<col min=\"%1\" max=\"%1\" width=\"%2\" customWidth=\"1\"/>")
                         .arg(exportedColumns.size())
                         .arg(widthInCharacters, 0, 'f', 1);
        rowsXml += createTextCellXml(model.headerData(column, Qt::Horizontal).toString());
    }
    rowsXml += "</row>";
    const std::function<void(const QVariantList &)> addRows = [&](const QVariantList &rowsOfBranch) {
        for (const auto &row : rowsOfBranch) {
            rowsXml += "<row>";
            for (const int column : exportedColumns) {
                // Invalid if the field doesn't contain a date.
                const auto date = localizedValue(row, model.columns[column].field).toDateTime();
                const auto text = addYearToShortDate(model.localizedText(row, column), date);
                const bool isNumberCell = hasNumericType(model.cellValue(row, column)) && !text.isEmpty();
                // The text of a number is valid in XML: it has no thousands separators and no currency.
                rowsXml += isNumberCell ? "<c><v>" + text + "</v></c>" : createTextCellXml(text);
            }
            rowsXml += "</row>";
            // In the folio (the charges and payments) of a whole reservation, the lines of a room are loaded when the
            // user opens it. Until then, it has only a placeholder.
            const bool hasOnlyPlaceholder = hasUnfetchedLines(row);
            if (model.isTree && !hasOnlyPlaceholder)
                addRows(value(row, "children").value<QVariantList>());
        }
    };
    addRows(rows);
    return createSpreadsheetArchive(widthsXml, rowsXml);
}

// Asks for a file name, and writes an .xlsx file, not one in the older .xls format.
void FileExportUtil::exportXls(const QVariantList &rows, Grid *grid)
{
    QDir documentsFolder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    if (!documentsFolder.exists())
        documentsFolder = QDir::home();
    constexpr auto dateAndTime = "YYYYMMDD-JJNNSS"; // JJ: hours, NN: minutes
    // For example 20260131-142500.xlsx
    const auto fileName = DateUtils::format(DateUtils::localTime(), dateAndTime) + ".xlsx";
    auto *dialog =
        new QFileDialog(grid, Language::text("output_to_micro_excel"), documentsFolder.filePath(fileName), "*.xlsx");
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix("xlsx");
    QObject::connect(dialog, &QFileDialog::fileSelected, grid, [rows, grid](const QString &path) {
        QSaveFile file(path);
        if (file.open(QIODevice::WriteOnly) && file.write(createSpreadsheetContent(rows, *grid)) >= 0 && file.commit())
            QDesktopServices::openUrl(QUrl::fromLocalFile(path));
        else
            TheAlert::show(path + "\n" + file.errorString());
    });
    dialog->open();
}
