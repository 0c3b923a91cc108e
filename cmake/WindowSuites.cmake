# Read by ctest: registers each suite of a program of window tests as one test under a virtual display.
function(kt_add_window_suites subject program folder)
    execute_process(COMMAND ${program} --gtest_list_tests OUTPUT_VARIABLE listing RESULT_VARIABLE failed)
    if(failed)
        add_test(${subject}.CannotBeListed false)
        return()
    endif()

    string(REGEX MATCHALL "\n[A-Za-z][A-Za-z0-9_/]*\\." suites "\n${listing}")
    foreach(match IN LISTS suites)
        string(REGEX REPLACE "[\n.]" "" suite "${match}")
        add_test(${subject}.${suite} ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/../tools/with-display ${program}
            --gtest_filter=${suite}.*)
        set_tests_properties(${subject}.${suite} PROPERTIES WORKING_DIRECTORY ${folder})
    endforeach()
endfunction()
