# Installs the library into a folder of its own and builds a small host against it, both ways a host may link it.
set(PREFIX ${BINARY_DIR}/installed)
file(REMOVE_RECURSE ${PREFIX} ${BINARY_DIR}/host)

function(run)
    execute_process(COMMAND ${ARGN} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

run(${CMAKE_COMMAND} --install ${BINARY_DIR} --prefix ${PREFIX})
run(${CMAKE_COMMAND} -S ${SOURCE_DIR} -B ${BINARY_DIR}/host -D CMAKE_PREFIX_PATH=${PREFIX})
run(${CMAKE_COMMAND} --build ${BINARY_DIR}/host)
run(${BINARY_DIR}/host/host)
run(${BINARY_DIR}/host/pkgconfig_host)
