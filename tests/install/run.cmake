# Installs the library into a folder of its own, builds hosts against it, both ways they may link it, and runs them.
# Taken as a subproject the library is only configured, since building it again takes long.
set(PREFIX ${BINARY_DIR}/installed)
file(REMOVE_RECURSE ${PREFIX} ${BINARY_DIR}/host ${BINARY_DIR}/subproject)

function(run)
    execute_process(COMMAND ${ARGN} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

run(${CMAKE_COMMAND} --install ${BINARY_DIR} --prefix ${PREFIX})

file(GLOB_RECURSE HEADERS ${PREFIX}/*.h)
foreach(HEADER ${HEADERS})
    file(STRINGS ${HEADER} LINES REGEX "docs/")
    string(REGEX MATCHALL "docs/[a-z-]+\\.md" DOCUMENTS "${LINES}")
    foreach(DOCUMENT ${DOCUMENTS})
        if(NOT EXISTS ${PREFIX}/share/quorvel/${DOCUMENT})
            message(FATAL_ERROR "${HEADER} names ${DOCUMENT}, which is not installed")
        endif()
    endforeach()
endforeach()

run(${CMAKE_COMMAND} -S ${SOURCE_DIR} -B ${BINARY_DIR}/host -D CMAKE_PREFIX_PATH=${PREFIX})
run(${CMAKE_COMMAND} --build ${BINARY_DIR}/host --parallel 4)
run(${CMAKE_COMMAND} -S ${SOURCE_DIR}/subproject -B ${BINARY_DIR}/subproject)

function(expect EXPECTED_STATUS EXPECTED_TEXT HOST)
    execute_process(COMMAND ${BINARY_DIR}/host/${HOST} ${ARGN} WORKING_DIRECTORY ${SOURCE_DIR}/../data
        RESULT_VARIABLE STATUS OUTPUT_VARIABLE TEXT ERROR_VARIABLE TEXT)
    if(NOT STATUS STREQUAL EXPECTED_STATUS OR NOT TEXT MATCHES ${EXPECTED_TEXT})
        message(FATAL_ERROR "${HOST} ${ARGN} ended with status ${STATUS} and said: ${TEXT}")
    endif()
endfunction()

set(CLIP ${BINARY_DIR}/host/clip.mxf)
expect(1 "No such file" first/makeclip missing.m2v tone.wav ${CLIP})
expect(1 "pictures cannot be read" first/makeclip tone.wav tone.wav ${CLIP})
expect(0 "^$" first/makeclip mpeg2-open-gop.m2v tone.wav ${CLIP})
if(NOT EXISTS ${CLIP})
    message(FATAL_ERROR "The first program has made no file.")
endif()
expect(0 "^$" host)
