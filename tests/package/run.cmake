# Installs the build tree BUILD into a new folder, then builds and runs a project that uses the installed
# package.
set(scratch ${BUILD}/package-test)
# Waits for other runs of this test in the same build tree.
file(LOCK ${scratch}.lock)
file(REMOVE_RECURSE ${scratch})

function(must_run)
  execute_process(COMMAND ${ARGN} OUTPUT_VARIABLE output ERROR_VARIABLE output RESULT_VARIABLE status)
  if(NOT status EQUAL 0)
    message(NOTICE "${output}")
    message(FATAL_ERROR "failed with status ${status}: ${ARGN}")
  endif()
  set(output "${output}" PARENT_SCOPE)
endfunction()

must_run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${scratch}/installed)

# Includes all headers in one file, in reverse order, so that no header can rely on others in front of it.
# This is only tested in the build without the sanitizers.
if(NOT CXX_FLAGS)
  set(folder ${scratch}/installed/include/pyxo)
  file(GLOB_RECURSE headers RELATIVE ${folder} ${folder}/*.h)
  # All headers must be in the folders of the libraries. Elsewhere, a header could have the same path as a
  # file in a user's project.
  set(others ${headers})
  list(FILTER others EXCLUDE REGEX "^(dosk|pyxo|test-dialect)/")
  if(others)
    message(FATAL_ERROR "these headers are outside the folders of this project: ${others}")
  endif()
  # If a header declares a function that the libraries don't export, programs that call it don't link.
  foreach(header ${headers})
    file(READ ${folder}/${header} text)
    string(REGEX REPLACE "[][;]" "%" text "${text}")
    string(REGEX MATCHALL "\n[A-Za-z][^%{}/#]*\\([^%{}]*%" functions "${text}")
    list(FILTER functions EXCLUDE REGEX
         "_EXPORT|->|^.(PYXO_|using|template|constexpr|inline|public|protected|private|static_assert)")
    if(functions)
      message(FATAL_ERROR "${header} declares functions that are not exported:${functions}")
    endif()
  endforeach()
  list(SORT headers ORDER DESCENDING)
  list(TRANSFORM headers REPLACE ".+" "#include \"\\0\"\n")
  file(WRITE ${scratch}/every_header.cpp ${headers})
  # Omits the operations of the test dialect. Their inline functions take long to compile, and the tests of
  # the dialect call them anyway.
  list(FILTER headers EXCLUDE REGEX "\"test-dialect/ops/")
  file(WRITE ${scratch}/inline_functions.cpp ${headers})
  set(more_sources "${scratch}/every_header.cpp\;${scratch}/inline_functions.cpp")
endif()

must_run(${CMAKE_COMMAND} -S ${CMAKE_CURRENT_LIST_DIR}/host -B ${scratch}/build -G Ninja
         "-DMORE_SOURCES=${more_sources}" -DCMAKE_PREFIX_PATH=${scratch}/installed "-DCMAKE_CXX_FLAGS=${CXX_FLAGS}")
must_run(${CMAKE_COMMAND} --build ${scratch}/build)
function(must_print program expected)
  must_run(${scratch}/build/${program})
  if(NOT output STREQUAL expected)
    message(FATAL_ERROR "unexpected output of ${program}:\n${output}")
  endif()
endfunction()
must_print(host [[
1 left
0 left
builtin.module {
  %0 = arith.constant 42 : i32
  "test.show"(%0) : (i32) -> ()
  "test.wait"() {count = 2 : i32, unit = "hours"} : () -> ()
}
]])
must_print(money [[
builtin.module {
  %0 = money.price 2230 : !money.amount<"EUR">
  %1 = "shop.shipping"() : () -> !money.amount<"EUR">
  %2 = "money.add"(%0, %1) : (!money.amount<"EUR">, !money.amount<"EUR">) -> !money.amount<"EUR">
  %3 = money.price 200 {note = "for the driver"} : !money.amount<"EUR">
  "shop.pay"(%2, %3) : (!money.amount<"EUR">, !money.amount<"EUR">) -> ()
}
builtin.module {
  %0 = arith.constant 2230 : i64
  %1 = "shop.shipping"() : () -> i64
  %2 = "money.add"(%0, %1) : (i64, i64) -> i64
  %3 = arith.constant 200 : i64
  "shop.pay"(%2, %3) : (i64, i64) -> ()
}
]])

# Some mistakes would compile, but the program would never work. They must cause an error that explains the
# correction.
execute_process(COMMAND ${CMAKE_COMMAND} --build ${scratch}/build --target refused OUTPUT_VARIABLE output
                ERROR_VARIABLE output)
foreach(advice "'using ModelT = Model<T>;'" "needs the operation's Adaptor and GenericAdaptor" "needs a FoldAdaptor"
               "'verify' is public and has no parameters" "'verifyRegions' is public and has no parameters"
               "'print' takes an OpAsmPrinter &" "'getCanonicalizationPatterns' is public and static"
               "'verifyTrait' is public" "'verifyRegionTrait' is public" "'foldTrait' is public"
               "also needs 'replaceImmediateSubElements'" "the callback of 'walk' takes" "an option is a bool"
               "needs a static 'parse' that reads it"
               "list the base interfaces of its interfaces" "needs 'using Base::print;'"
               "the base of a class X is" "'addAttributes' takes attributes"
               "the base of an operation X is" "needs 'using Op::Op;'" "needs a 'parse' that reads the text back")
  string(FIND "${output}" "${advice}" place)
  if(place EQUAL -1)
    message(FATAL_ERROR "no error contains \"${advice}\":\n${output}")
  endif()
endforeach()
