# "ninja -C build/release docs" makes web pages of the public headers in build/release/html if Doxygen is installed.
# Nothing else needs Doxygen.
find_package(Doxygen QUIET)
if(DOXYGEN_FOUND)
    set(DOXYGEN_EXCLUDE_PATTERNS */testing.h)
    set(DOXYGEN_STRIP_FROM_PATH include)
    set(DOXYGEN_OPTIMIZE_OUTPUT_FOR_C YES)
    set(DOXYGEN_JAVADOC_AUTOBRIEF YES)  # the first sentence is the summary
    set(DOXYGEN_SORT_MEMBER_DOCS NO)    # keeps the order of the header
    set(DOXYGEN_MACRO_EXPANSION YES)    # events and methods are defined by macros
    set(DOXYGEN_PREDEFINED ORVEX_API=)
    set(DOXYGEN_WARN_IF_INCOMPLETE_DOC NO)  # obvious parameters need no comment
    set(DOXYGEN_WARN_IF_UNDOCUMENTED NO)    # neither do obvious members
    set(DOXYGEN_QUIET YES)
    set(DOXYGEN_HAVE_DOT NO)
    doxygen_add_docs(docs include/orvex)
endif()
