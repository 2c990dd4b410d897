# The programs, their libraries and the resources stay together in one folder, as they look for each other there.
set(folder lib/torvane)
set(deliverables Torvane41 virtual_bench platform QVView41 Dialix41 Dialix50 Linkbox40 Canvia CRC16 Diagport38 KLN_DLL)
set_target_properties(${deliverables} PROPERTIES INSTALL_RPATH "$ORIGIN" INSTALL_RPATH_USE_LINK_PATH ON)
install(TARGETS ${deliverables} RUNTIME DESTINATION ${folder} LIBRARY DESTINATION ${folder})
install(DIRECTORY ${PROJECT_SOURCE_DIR}/resources DESTINATION ${folder})

file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/links)
file(CREATE_LINK ../${folder}/Torvane41 ${PROJECT_BINARY_DIR}/links/Torvane41 SYMBOLIC)
install(FILES ${PROJECT_BINARY_DIR}/links/Torvane41 DESTINATION bin)

# For the desktop's menu. At its first start the program writes each user an entry that also opens test files.
install(FILES ${PROJECT_SOURCE_DIR}/cmake/torvane.desktop DESTINATION share/applications)
install(FILES ${PROJECT_SOURCE_DIR}/resources/icons/torvane.svg DESTINATION share/icons/hicolor/scalable/apps)
