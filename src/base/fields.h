#pragma once

// Declares several fields of a record, all of the same type: FIELDS(QString, code, descript)
// The second argument below is empty, since the fields have no default value.
#define FIELDS(type, ...) FIELDS_WITH_DEFAULT(type, , __VA_ARGS__)

// The same for fields with a default value: FIELDS_WITH_DEFAULT(QString, "F", isHalt, isGroup)
// FIELDS_PICK selects the macro for the number of names, such as FIELDS_2. That macro declares the first field and uses
// FIELDS_1 for the remaining one.
// clang-format off
#define FIELDS_WITH_DEFAULT(type, initial, ...) FIELDS_PICK(__VA_ARGS__, \
    FIELDS_24, FIELDS_23, FIELDS_22, FIELDS_21, FIELDS_20, FIELDS_19, FIELDS_18, FIELDS_17, FIELDS_16, FIELDS_15, \
    FIELDS_14, FIELDS_13, FIELDS_12, FIELDS_11, FIELDS_10, FIELDS_9, FIELDS_8, FIELDS_7, FIELDS_6, FIELDS_5, \
    FIELDS_4, FIELDS_3, FIELDS_2, FIELDS_1, )(type, initial, __VA_ARGS__)
#define FIELDS_PICK(_1, _2, _3, _4, _5, _6, _7, _8, _9, _10, _11, _12, _13, _14, _15, _16, _17, _18, _19, _20, _21, \
    _22, _23, _24, pick, ...) pick
#define FIELDS_1(type, initial, name) FIELD(type, name, initial)
#define FIELDS_2(type, initial, name, ...) FIELD(type, name, initial) FIELDS_1(type, initial, __VA_ARGS__)
#define FIELDS_3(type, initial, name, ...) FIELD(type, name, initial) FIELDS_2(type, initial, __VA_ARGS__)
#define FIELDS_4(type, initial, name, ...) FIELD(type, name, initial) FIELDS_3(type, initial, __VA_ARGS__)
#define FIELDS_5(type, initial, name, ...) FIELD(type, name, initial) FIELDS_4(type, initial, __VA_ARGS__)
#define FIELDS_6(type, initial, name, ...) FIELD(type, name, initial) FIELDS_5(type, initial, __VA_ARGS__)
#define FIELDS_7(type, initial, name, ...) FIELD(type, name, initial) FIELDS_6(type, initial, __VA_ARGS__)
#define FIELDS_8(type, initial, name, ...) FIELD(type, name, initial) FIELDS_7(type, initial, __VA_ARGS__)
#define FIELDS_9(type, initial, name, ...) FIELD(type, name, initial) FIELDS_8(type, initial, __VA_ARGS__)
#define FIELDS_10(type, initial, name, ...) FIELD(type, name, initial) FIELDS_9(type, initial, __VA_ARGS__)
#define FIELDS_11(type, initial, name, ...) FIELD(type, name, initial) FIELDS_10(type, initial, __VA_ARGS__)
#define FIELDS_12(type, initial, name, ...) FIELD(type, name, initial) FIELDS_11(type, initial, __VA_ARGS__)
#define FIELDS_13(type, initial, name, ...) FIELD(type, name, initial) FIELDS_12(type, initial, __VA_ARGS__)
#define FIELDS_14(type, initial, name, ...) FIELD(type, name, initial) FIELDS_13(type, initial, __VA_ARGS__)
#define FIELDS_15(type, initial, name, ...) FIELD(type, name, initial) FIELDS_14(type, initial, __VA_ARGS__)
#define FIELDS_16(type, initial, name, ...) FIELD(type, name, initial) FIELDS_15(type, initial, __VA_ARGS__)
#define FIELDS_17(type, initial, name, ...) FIELD(type, name, initial) FIELDS_16(type, initial, __VA_ARGS__)
#define FIELDS_18(type, initial, name, ...) FIELD(type, name, initial) FIELDS_17(type, initial, __VA_ARGS__)
#define FIELDS_19(type, initial, name, ...) FIELD(type, name, initial) FIELDS_18(type, initial, __VA_ARGS__)
#define FIELDS_20(type, initial, name, ...) FIELD(type, name, initial) FIELDS_19(type, initial, __VA_ARGS__)
#define FIELDS_21(type, initial, name, ...) FIELD(type, name, initial) FIELDS_20(type, initial, __VA_ARGS__)
#define FIELDS_22(type, initial, name, ...) FIELD(type, name, initial) FIELDS_21(type, initial, __VA_ARGS__)
#define FIELDS_23(type, initial, name, ...) FIELD(type, name, initial) FIELDS_22(type, initial, __VA_ARGS__)
#define FIELDS_24(type, initial, name, ...) FIELD(type, name, initial) FIELDS_23(type, initial, __VA_ARGS__)
// clang-format on
