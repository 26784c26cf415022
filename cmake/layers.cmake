# mivo_layer(NAME USES layers QT modules LIBS libraries): creates the library of src/NAME.
#
# Each layer has its own include folder, so including "NAME/file.h" of a layer that isn't listed under USES doesn't
# compile. Layers are shared libraries, so calling a function of a higher layer doesn't link.
set(mivo_core_headers <QCoreApplication> <QDateTime> <QHash> <QPointer> <QSet> <QTimer> <QMetaProperty> <QVariant> <functional> <optional>)
set(mivo_window_headers ${mivo_core_headers} <QBoxLayout> <QLabel> <QLineEdit> <QPushButton>)

# mivo_precompile(TARGET KIND HEADERS...): precompiles the headers once for all targets of a kind, to save disk space.
function(mivo_precompile target kind)
    get_property(first GLOBAL PROPERTY mivo_precompiled_${kind})
    if(first)
        target_precompile_headers(${target} REUSE_FROM ${first})
    else()
        set_property(GLOBAL PROPERTY mivo_precompiled_${kind} ${target})
        target_precompile_headers(${target} PRIVATE ${ARGN})
    endif()
endfunction()

# mivo_together(TARGET SOURCES...): compiles all files of a folder as one if the preset enables it. This takes a third
# of the time, since shared headers and templates are compiled only once.
option(MIVO_TOGETHER "Compile the files of a folder together" OFF)
function(mivo_together target)
    if(NOT MIVO_TOGETHER)
        return()
    endif()
    foreach(source ${ARGN})
        get_filename_component(folder ${source} DIRECTORY)
        file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${folder})
        string(MAKE_C_IDENTIFIER ${folder} folder)
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${folder})
    endforeach()
    # RECORDS() defines the variable `recordsKnown` in each file, so its name must be made unique.
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP UNITY_BUILD_UNIQUE_ID recordsKnown)
endfunction()

function(mivo_layer name)
    cmake_parse_arguments(arg "" "" "USES;QT;LIBS" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${name}/*.cpp ${CMAKE_SOURCE_DIR}/src/${name}/*.h)
    set(door ${CMAKE_BINARY_DIR}/layers/${name})
    file(MAKE_DIRECTORY ${door})
    file(CREATE_LINK ${CMAKE_SOURCE_DIR}/src/${name} ${door}/${name} SYMBOLIC)

    # CMake doesn't run moc for headers that were added after the last build.
    if(NOT "${sources}" STREQUAL "${mivo_${name}_sources}")
        file(REMOVE ${CMAKE_BINARY_DIR}/${name}_autogen/timestamp)
        set(mivo_${name}_sources "${sources}" CACHE INTERNAL "")
    endif()

    add_library(${name} SHARED ${sources})
    mivo_together(${name} ${sources})
    set_target_properties(${name} PROPERTIES OUTPUT_NAME mivo-${name} DEFINE_SYMBOL ""
        AUTOMOC_EXECUTABLE ${mivo_moc})
    target_include_directories(${name} PUBLIC ${door})
    list(TRANSFORM arg_QT PREPEND Qt6::)
    target_link_libraries(${name} PUBLIC ${arg_USES} ${arg_QT} ${arg_LIBS})
    # With clang, only the program contains the symbols of the sanitizers.
    target_link_options(${name} PRIVATE $<$<CXX_COMPILER_ID:GNU>:-Wl,--no-undefined>)

    if("Qt6::Widgets" IN_LIST arg_QT)
        mivo_precompile(${name} window ${mivo_window_headers})
    else()
        mivo_precompile(${name} core ${mivo_core_headers})
    endif()
endfunction()
