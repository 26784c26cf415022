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

// The number after the marker of a text, list or object. If its lowest bit is 0, the other bits are the index of an
// earlier value, which is repeated. If it is 1, they are the header of a new value. For a text or list, this is the
// size. For an object of a new class, it contains these flags and the number of fields, otherwise the index of the
// class.
enum ObjectHeader { NewClass = 1, CustomFormat = 2, ExtraFields = 4 };

inline constexpr QLatin1String arrayCollectionClass("flex.messaging.io.ArrayCollection");

} // namespace amf
