#pragma once

struct User;

// Opens a dialog for the rights of a single user. These rights replace those from the user's roles.
void openUserRightsDialog(const User &user);
