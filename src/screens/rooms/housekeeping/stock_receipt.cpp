#include "screens/rooms/housekeeping/stock_receipt.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/article/article_receipt.h"
#include "hotel/article/article_receipt_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/input/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

namespace {

const AmountFormat integerFormat{.floatFigure = 0};

// Lists the articles of a delivery, with fields for adding an article.
class ReceiptLinesEditor : public OCContainer
{
public:
    ReceiptLinesEditor(const QList<ArticleReceiptDetail> &lines, bool isEditable)
        : article(new SuggestDataInput(articleListDefinition, [] { return LocalDBUtil::getCodeArticle(); }))
        , num(new NumericTextinput(integerFormat))
        , price(new NumericTextinput({.isNonNegative = true}))
        , grid(new Grid({{"articleCode", "code", 70},
                         {"descript|descriptEn", "goods", 150},
                         {.field = "num", .title = "article_num", .width = 70, .createEditor = NumericTextinputEditor},
                         {.field = "price", .title = "price", .width = 70, .createEditor = NumericTextinputEditor},
                         {.title = "amount", .width = 80, .text = [](const QVariant &row) {
                              return QVariant::fromValue(toRecord<ArticleReceiptDetail>(row).calculateLineTotal());
                          }}}))
    {
        setTip(addLineButton, "sale_add_line");
        setTip(removeLineButton, "delete_label");
        removeLineButton->setFocusPolicy(Qt::ClickFocus); // Tab skips it, because the Delete key also removes a line
        connect(addLineButton, &QPushButton::clicked, this, [this] {
            if (!focusFirstInvalidField(this))
                addEnteredLine();
        });
        connect(removeLineButton, &QPushButton::clicked, this, &ReceiptLinesEditor::removeSelectedLine);
        connect(grid, &Grid::edited, this, [this] { isModified = true; });
        new UnsavedChanges(this,
                           {.isModified = [this] { return isModified; }, .discard = [this] { isModified = false; }});
        bindShortcut(grid, Qt::Key_Delete, [this] { removeLineButton->click(); });
        article->holdsFocusUntilLoaded = true; // a line needs the article's record, not only its code
        num->setFixedWidth(Theme::size(60));
        price->setAutoWidth(80);
        grid->setRowIdentity("articleCode");
        grid->setRows(lines);
        grid->setMinimumSize(Theme::size(420), Theme::size(170));
        createLayout(isEditable);
        // Enter presses this button, but only the dialog's own button is highlighted.
        setDefaultButton(addLineButton);
        addLineButton->setDefault(false);
    }

    QList<ArticleReceiptDetail> lines() const { return grid->rows<ArticleReceiptDetail>(); }
    // Adds the entered line if the user has forgotten to press the button for it. Returns an error if it is invalid.
    QString addUnconfirmedLine() { return article->text().isEmpty() ? QString() : addEnteredLine(); }

private:
    void createLayout(bool isEditable)
    {
        auto *quantityCaption = new QLabel, *priceCaption = new QLabel;
        setCaption(quantityCaption, "article_num");
        setCaption(priceCaption, "price");
        Column{noMargin,
               Row{noMargin, {article, 1}, quantityCaption, num, priceCaption, price, addLineButton, removeLineButton},
               {grid, 1}}
            .attachTo(this);
        if (!isEditable) {
            for (auto *input : std::initializer_list<QWidget *>{article, quantityCaption, num, priceCaption, price,
                                                                addLineButton, removeLineButton})
                input->hide();
            removeLineButton->setEnabled(false); // the Delete key must have no effect either
            grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
        }
        auto editorSizePolicy = sizePolicy();
        editorSizePolicy.setHorizontalStretch(1); // takes the whole width of the form
        setSizePolicy(editorSizePolicy);
    }

    void removeSelectedLine()
    {
        const int row = grid->currentIndex().row();
        const bool isRowSelected = row >= 0;
        if (!isRowSelected)
            return;
        grid->model()->removeRow(row);
        isModified = true;
    }

    // If the article has a line already, the quantity is added to it. Returns an error if the line is invalid.
    QString addEnteredLine()
    {
        const auto showAndReturnError = [](QWidget *field, const QString &textOrKey) {
            rejectField(field, textOrKey);
            return textOrKey;
        };
        auto line = createLineFromFields();
        if (line.articleCode.isEmpty())
            return showAndReturnError(article, "article_receipt_code_true");
        const bool isQuantityValid = num->value() > 0;
        if (!isQuantityValid)
            return showAndReturnError(num, "sale_no_quantity_here");
        const int existingRow = grid->model()->findRowWithSameKey(QVariant::fromValue(line));
        if (existingRow >= 0) {
            const auto existingLine = toRecord<ArticleReceiptDetail>(grid->model()->row(existingRow));
            const Money existingPrice(existingLine.price.orZero());
            if (existingPrice != Money(line.price.orZero()))
                return showAndReturnError(price, Language::text("article_receipt_price", existingPrice));
            line.num = num->value() + existingLine.num.orZero();
            grid->model()->removeRow(existingRow);
        }
        grid->model()->addRow(QVariant::fromValue(line));
        isModified = true;
        clearFieldsForNextLine();
        return {};
    }

    ArticleReceiptDetail createLineFromFields() const
    {
        const auto selectedArticle = article->selectedItem<CodeArticle>();
        auto line = createRecordWithHotelIds<ArticleReceiptDetail>();
        line.articleCode = selectedArticle.code;
        line.descript = selectedArticle.descript;
        line.descriptEn = selectedArticle.descriptEn;
        line.unit = selectedArticle.unit;
        line.taCode = selectedArticle.taCode;
        line.num = num->value();
        line.price = price->value();
        return line;
    }

    void clearFieldsForNextLine()
    {
        article->setText({});
        num->setText({});
        price->setText({});
        article->setFocus(Qt::TabFocusReason);
        focusAfterAction(article->textInput); // a second Enter by accident has no effect there
    }

    SuggestDataInput *const article;
    NumericTextinput *const num, *const price;
    Grid *const grid;
    QPushButton *const addLineButton = new QPushButton(icon("add"), {});
    QPushButton *const removeLineButton = new QPushButton(icon("delete"), {});
    bool isModified = false;
};

} // namespace

void openStockReceiptForm(const ArticleReceiptDto &receipt, const CompletionHandler &saved)
{
    // Deliveries of earlier days are read-only.
    const bool isEditable =
        receipt.isNew() || DateUtils::dateEquals(receipt.articleReceiptMaster.bizDate, DateUtils::bizDate);
    auto *linesEditor = new ReceiptLinesEditor(receipt.articleReceiptDetails, isEditable);
    // addAndValidateLines() stores the accepted lines here, and saveReceipt() saves them.
    const auto validatedLines = std::make_shared<QList<ArticleReceiptDetail>>();
    // The form runs this check before it saves. It can run repeatedly, because the fields are empty after their line
    // was added.
    const auto addAndValidateLines = [=](const QVariant &) {
        if (const auto error = linesEditor->addUnconfirmedLine(); !error.isEmpty())
            return error;
        *validatedLines = linesEditor->lines();
        const auto noLinesError = QStringLiteral("no_little_things_no_enter_acc"); // "Add at least one product."
        return validatedLines->isEmpty() ? noLinesError : QString();
    };
    // `startedAt` identifies this receipt, so that it isn't added twice if the reply is lost and the user saves again.
    const auto saveReceipt = [=, linesBeforeEdit = receipt.articleReceiptDetails, startedAt = createUniqueTimestamp()](
                                 ArticleReceiptDto receiptToSave,
                                 const RecordStore<ArticleReceiptDto>::SaveCallback &receiptSaved) {
        receiptToSave.mergeLineEdits(linesBeforeEdit, *validatedLines);
        ArticleReceiptDto::save(receiptToSave, startedAt, receiptSaved, receiptSaved.failureCallback());
    };
    const auto findCurrentReceipt = [](const ArticleReceiptDto &record,
                                       const Callback<std::optional<ArticleReceiptDto>> &found) {
        ArticleReceiptFacadeService::findArticleReceiptDtoByAccnt(record.articleReceiptMaster.id, found);
    };
    auto *readOnlyNote = new QLabel;
    setText(readOnlyNote, "article_not_today_modify");
    setStyleClass(readOnlyNote, "muted");
    // The form only compares its own fields. It must also save the receipt if only the lines were edited.
    const bool savesUnchangedFields = isEditable;
    const auto *existingReceiptTitle = isEditable ? "article_receipt_modify" : "article_storage";
    auto *dialog =
        new FormDialog(receipt.isNew() ? "add_article_receipt" : existingReceiptTitle, receipt,
                       {{"articleReceiptMaster.taNo", "article_receipt_ta_no", new QLineEdit},
                        {"articleReceiptMaster.lotNo", "article_receipt_lot_no", new QLineEdit},
                        {"articleReceiptMaster.descript", "article_receipt_descript_lbl", new QLineEdit,
                         FieldRules{.check = required("article_receipt_descript")}},
                        {"articleReceiptMaster.descriptEn", "article_name_en", new QLineEdit},
                        {"articleReceiptMaster.storageDate", "article_receipt_storage_date", new DateField},
                        {"articleReceiptMaster.productDate", "article_produced", new DateField},
                        {"articleReceiptMaster.remark", "remark", new QLineEdit, FieldRules{.takesWholeRow = true}},
                        {"", noCaption, linesEditor, FieldRules{.check = addAndValidateLines, .takesWholeRow = true}},
                        {"", noCaption, readOnlyNote,
                         FieldRules{.takesWholeRow = true, .isShown = [isEditable] { return !isEditable; }}}},
                       RecordStore<ArticleReceiptDto>{.find = findCurrentReceipt,
                                                      .add = saveReceipt,
                                                      .update = saveReceipt,
                                                      .key = "articleReceiptMaster.id",
                                                      .savesUnchangedRecords = savesUnchangedFields},
                       TwoFieldsPerLine);
    const QByteArray earlierDayLockReason = "earlier";
    dialog->fields->lockAllFields(earlierDayLockReason, !isEditable);
    dialog->open(saved);
}
