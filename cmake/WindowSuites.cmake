# Read by ctest: registers each suite of a program of window tests as one test under a virtual display. The program's list
# of tests was written when it was built.
function(kt_add_window_suites subject program listing folder)
    if(NOT EXISTS ${listing})
        add_test(${subject}.IsNotBuilt false)
        return()
    endif()

    file(STRINGS ${listing} suites REGEX "^[A-Za-z][A-Za-z0-9_/]*\\.")
    foreach(line IN LISTS suites)
        string(REGEX REPLACE "\\..*" "" suite "${line}")
        add_test(${subject}.${suite} ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/../tools/with-display ${program}
            --gtest_filter=${suite}.*)
        set_tests_properties(${subject}.${suite} PROPERTIES WORKING_DIRECTORY ${folder})
    endforeach()
endfunction()
