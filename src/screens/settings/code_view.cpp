#include "screens/settings/code_view.h"

#include "base/text/language.h"
#include "screens/settings/code_pages.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"

#include <QStackedWidget>

CodeView::CodeView()
    : catalogues(
          new Grid({{.title = "catalogue_title",
                     .width = 150,
                     .text = [](const QVariant &row) { return Language::text(value(row, "caption").toString()); }}}))
    , pages(new QStackedWidget)
{
    QVariantList rows;
    for (const auto &catalogue : codeCatalogues())
        rows << QVariantMap{{"id", catalogue.code}, {"caption", catalogue.caption}};
    catalogues->setRows(rows);
    catalogues->setFixedWidth(Theme::size(170));
    connect(catalogues, &Grid::rowsSelected, this, &CodeView::handleSelection);
    Row{noMargin, catalogues, {pages, 1}}.attachTo(this);
}

void CodeView::opened()
{
    open(0);
    catalogues->setFocus();
}

void CodeView::handleSelection()
{
    const int newCatalogue = catalogues->currentIndex().row();
    if (newCatalogue < 0 || newCatalogue == shownCatalogue)
        return;
    if (UnsavedChanges::find(pages))
        catalogues->selectRow(shownCatalogue); // until the user has saved or discarded the changes
    UnsavedChanges::confirmLeave(pages, {this, [this, newCatalogue] { open(newCatalogue); }});
}

void CodeView::open(int catalogue)
{
    shownCatalogue = catalogue;
    catalogues->selectRow(catalogue);
    const auto &definition = codeCatalogues()[catalogue];
    auto &page = pagesByKind[definition.kind];
    if (!page) {
        page = CodePage::create(definition.kind);
        pages->addWidget(page);
    }
    pages->setCurrentWidget(page);
    page->show(definition);
}

void CodeView::refresh()
{
    if (auto *page = qobject_cast<CodePage *>(pages->currentWidget()))
        page->reload();
}
