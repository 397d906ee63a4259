# Texts in resources/ that become part of the library. Each folder becomes a file with a string literal, which one part
# of the engine includes as "client_script.inc".

set(embedded_folder ${PROJECT_BINARY_DIR}/embedded)

function(embed_folder name)
    file(GLOB files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/${name}/*)
    list(SORT files)
    set(literals "")
    foreach(each ${files})
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${each})
        file(READ ${each} text)
        string(APPEND literals "R\"embedded(${text})embedded\"\n")
    endforeach()
    file(CONFIGURE OUTPUT ${embedded_folder}/${name}.inc CONTENT "@literals@" @ONLY)
endfunction()

embed_folder(client_script)
