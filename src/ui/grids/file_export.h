#pragma once

#include <QVariant>

class Grid;

namespace FileExportUtil {

// Asks for a file and writes the rows into it as a spreadsheet, in the columns of the grid; a tree with all its
// branches.
void exportXls(const QVariantList &rows, Grid *grid);

// The file's content. Texts stay texts, whatever they begin with; only numbers are numbers.
QByteArray spreadsheet(const QVariantList &rows, const Grid &grid);

} // namespace FileExportUtil
