#pragma once

// Declares several fields of a record, all of the same type: FIELDS(QString, code, descript)
#define FIELDS(type, ...) FIELDS_WITH_DEFAULT(type, , __VA_ARGS__)

// The same for fields with a default value: FIELDS_WITH_DEFAULT(QString, "F", isHalt, isGroup)
// clang-format off
#define FIELDS_WITH_DEFAULT(type, start, ...) FIELDS_PICK(__VA_ARGS__, \
    FIELDS_24, FIELDS_23, FIELDS_22, FIELDS_21, FIELDS_20, FIELDS_19, FIELDS_18, FIELDS_17, FIELDS_16, FIELDS_15, \
    FIELDS_14, FIELDS_13, FIELDS_12, FIELDS_11, FIELDS_10, FIELDS_9, FIELDS_8, FIELDS_7, FIELDS_6, FIELDS_5, \
    FIELDS_4, FIELDS_3, FIELDS_2, FIELDS_1, )(type, start, __VA_ARGS__)
#define FIELDS_PICK(_1, _2, _3, _4, _5, _6, _7, _8, _9, _10, _11, _12, _13, _14, _15, _16, _17, _18, _19, _20, _21, \
    _22, _23, _24, pick, ...) pick
#define FIELDS_1(type, start, name) FIELD(type, name, start)
#define FIELDS_2(type, start, name, ...) FIELD(type, name, start) FIELDS_1(type, start, __VA_ARGS__)
#define FIELDS_3(type, start, name, ...) FIELD(type, name, start) FIELDS_2(type, start, __VA_ARGS__)
#define FIELDS_4(type, start, name, ...) FIELD(type, name, start) FIELDS_3(type, start, __VA_ARGS__)
#define FIELDS_5(type, start, name, ...) FIELD(type, name, start) FIELDS_4(type, start, __VA_ARGS__)
#define FIELDS_6(type, start, name, ...) FIELD(type, name, start) FIELDS_5(type, start, __VA_ARGS__)
#define FIELDS_7(type, start, name, ...) FIELD(type, name, start) FIELDS_6(type, start, __VA_ARGS__)
#define FIELDS_8(type, start, name, ...) FIELD(type, name, start) FIELDS_7(type, start, __VA_ARGS__)
#define FIELDS_9(type, start, name, ...) FIELD(type, name, start) FIELDS_8(type, start, __VA_ARGS__)
#define FIELDS_10(type, start, name, ...) FIELD(type, name, start) FIELDS_9(type, start, __VA_ARGS__)
#define FIELDS_11(type, start, name, ...) FIELD(type, name, start) FIELDS_10(type, start, __VA_ARGS__)
#define FIELDS_12(type, start, name, ...) FIELD(type, name, start) FIELDS_11(type, start, __VA_ARGS__)
#define FIELDS_13(type, start, name, ...) FIELD(type, name, start) FIELDS_12(type, start, __VA_ARGS__)
#define FIELDS_14(type, start, name, ...) FIELD(type, name, start) FIELDS_13(type, start, __VA_ARGS__)
#define FIELDS_15(type, start, name, ...) FIELD(type, name, start) FIELDS_14(type, start, __VA_ARGS__)
#define FIELDS_16(type, start, name, ...) FIELD(type, name, start) FIELDS_15(type, start, __VA_ARGS__)
#define FIELDS_17(type, start, name, ...) FIELD(type, name, start) FIELDS_16(type, start, __VA_ARGS__)
#define FIELDS_18(type, start, name, ...) FIELD(type, name, start) FIELDS_17(type, start, __VA_ARGS__)
#define FIELDS_19(type, start, name, ...) FIELD(type, name, start) FIELDS_18(type, start, __VA_ARGS__)
#define FIELDS_20(type, start, name, ...) FIELD(type, name, start) FIELDS_19(type, start, __VA_ARGS__)
#define FIELDS_21(type, start, name, ...) FIELD(type, name, start) FIELDS_20(type, start, __VA_ARGS__)
#define FIELDS_22(type, start, name, ...) FIELD(type, name, start) FIELDS_21(type, start, __VA_ARGS__)
#define FIELDS_23(type, start, name, ...) FIELD(type, name, start) FIELDS_22(type, start, __VA_ARGS__)
#define FIELDS_24(type, start, name, ...) FIELD(type, name, start) FIELDS_23(type, start, __VA_ARGS__)
// clang-format on
