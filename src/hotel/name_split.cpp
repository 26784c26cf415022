#include "hotel/name_split.h"

namespace {

QString capitalized(const QString &name)
{
    auto words = name.split(u' ');
    for (auto &word : words)
        word = word.left(1).toUpper() + word.mid(1).toLower();
    return words.join(u' ');
}

} // namespace

QString TextInputEvent::enFirstNameNn() const { return capitalized(enFirstName); }
QString TextInputEvent::enLastNameNn() const { return capitalized(enLastName); }

QString TextInputEvent::nameCombine() const
{
    QString all = name + name2() + name3() + shortCut;
    return all.remove(u' ');
}
