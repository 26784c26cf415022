#pragma once

#include <QVariant>

class Grid;

namespace FileExportUtil {

// Asks the user for a file, and writes the rows to it as a spreadsheet (.xlsx) with the columns of the grid. For a
// tree, the rows of closed branches are written, too.
void exportXls(const QVariantList &rows, Grid *grid);

// Returns the content of the spreadsheet file. A text is always stored as a text, even if it looks like a number or a
// formula.
QByteArray createSpreadsheetContent(const QVariantList &rows, const Grid &grid);

} // namespace FileExportUtil
