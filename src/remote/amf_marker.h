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

inline constexpr QLatin1String arrayCollectionClass("flex.messaging.io.ArrayCollection");

} // namespace amf
