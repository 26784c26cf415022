#include "screens/settings/code_catalogue_view.h"

#include "base/text/language.h"
#include "screens/settings/code_pages.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"

#include <QStackedWidget>

CodeCatalogueView::CodeCatalogueView()
    : catalogueSelectionGrid(
          new Grid({{.title = "catalogue_title",
                     .width = 150,
                     .text = [](const QVariant &row) { return Language::text(value(row, "caption").toString()); }}}))
    , pageStack(new QStackedWidget)
{
    QVariantList catalogueNameRows;
    for (const auto &catalogue : codeCatalogues())
        catalogueNameRows << QVariantMap{{"id", catalogue.code}, {"caption", catalogue.caption}};
    catalogueSelectionGrid->setRows(catalogueNameRows);
    catalogueSelectionGrid->setFixedWidth(Theme::size(170));
    connect(catalogueSelectionGrid, &Grid::rowSelectionChanged, this, &CodeCatalogueView::openSelectedCatalogue);
    Row{noMargin, catalogueSelectionGrid, {pageStack, 1}}.attachTo(this);
}

void CodeCatalogueView::opened()
{
    constexpr int firstCatalogue = 0;
    openCatalogue(firstCatalogue);
    catalogueSelectionGrid->setFocus();
}

void CodeCatalogueView::openSelectedCatalogue()
{
    const int selectedIndex = catalogueSelectionGrid->currentIndex().row();
    if (selectedIndex < 0 || selectedIndex == shownCatalogueIndex)
        return;
    if (UnsavedChanges::find(pageStack))
        catalogueSelectionGrid->selectRow(shownCatalogueIndex); // until the user has saved or discarded the changes
    UnsavedChanges::confirmLeave(pageStack, {this, [this, selectedIndex] { openCatalogue(selectedIndex); }});
}

void CodeCatalogueView::openCatalogue(int catalogueIndex)
{
    shownCatalogueIndex = catalogueIndex;
    catalogueSelectionGrid->selectRow(catalogueIndex);
    const auto &catalogue = codeCatalogues()[catalogueIndex];
    auto &page = pagesByKind[catalogue.kind];
    if (!page) {
        page = CodePage::create(catalogue.kind);
        pageStack->addWidget(page);
    }
    pageStack->setCurrentWidget(page);
    page->show(catalogue);
}

void CodeCatalogueView::refresh()
{
    if (auto *page = qobject_cast<CodePage *>(pageStack->currentWidget()))
        page->reload();
}
