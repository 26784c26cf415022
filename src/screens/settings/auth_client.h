#pragma once

#include "app/records/record_form.h"
#include "hotel/staff/user_list.h"

class SexButtonBar;
class SuggestDataInput;

// Lists the users of the hotel and its group, and edits their data, roles and rights.
class AuthClient : public ListWithFormScreen<UserEntry>
{
    Q_OBJECT

public:
    struct UserFormInputs // the inputs that several functions of the screen need
    {
        SuggestDataInput *department, *roles;
        SexButtonBar *sex;
    };
    AuthClient();
    void opened() override;

private:
    explicit AuthClient(const UserFormInputs &userInputs);
    QString userCodeError(const QString &code) const;

    const UserFormInputs userFormInputs;
};
