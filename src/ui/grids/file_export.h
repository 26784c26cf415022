#pragma once

#include <QVariant>

class Grid;
class RecordModel;

namespace FileExportUtil {

// Asks for a file and writes the rows into it as a spreadsheet, in the columns of the grid.
void exportXls(const QVariantList &rows, Grid *grid);

// The file's content. Texts stay texts, whatever they begin with; only numbers are numbers.
QByteArray spreadsheet(const QVariantList &rows, const RecordModel &grid);

} // namespace FileExportUtil
