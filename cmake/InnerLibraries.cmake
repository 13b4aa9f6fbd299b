# jsoncpp and protobuf as archives that go into the kit.
wyl_prepared(inner_libraries inner-libraries)
set(WYL_INNER_LIBRARIES ${inner_libraries}/libjsoncpp.a ${inner_libraries}/libprotobuf-lite.a)
