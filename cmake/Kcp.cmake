# KCP as `wyl_kcp`.
wyl_prepared(kcp_folder kcp)

add_library(wyl_kcp STATIC ${kcp_folder}/ikcp.c)
target_compile_options(wyl_kcp PRIVATE -fno-sanitize=undefined) # It finds its structures by an offset from null.
target_include_directories(wyl_kcp SYSTEM INTERFACE ${kcp_folder})
