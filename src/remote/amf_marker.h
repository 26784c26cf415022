#pragma once

#include <QLatin1String>

// The type marker that precedes each encoded value.
namespace amf {

enum Marker {
    Undefined,
    Null,
    False,
    True,
    Integer,
    Double,
    String,
    XmlDocument,
    Date,
    Array,
    Object,
    Xml,
    Bytes,
    IntVector,
    UintVector,
    DoubleVector,
    ObjectVector
};

// A number follows the marker of a text, list or object. Its lowest bit says what the other bits are:
// - 0: the index of an earlier value, which is repeated
// - 1: the header of a new value
// The header of a text or list is its size. The header of an object is the index of its class. If the class is new, the
// header consists of these flags and, in the bits above them, the number of fields.
enum ObjectHeader { NewClass = 1, CustomFormat = 2, ExtraFields = 4 };
inline constexpr int objectHeaderFlagCount = 3;

inline constexpr QLatin1String arrayCollectionClass("flex.messaging.io.ArrayCollection");

} // namespace amf
