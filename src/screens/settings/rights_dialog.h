#pragma once

struct User;

// What one user may do, in place of the rights of the roles. It opens with the rights that the hotel answers.
void editRights(const User &user);
