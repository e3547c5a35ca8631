# Sets `jobs` to how many big schema units can be compiled side by side.
#
# The biggest take 2.5 GB each, so memory runs out before the cores do. Where a
# container allows less memory than the machine has, that counts.
function(count_schema_jobs jobs)
  cmake_host_system_information(RESULT cores QUERY NUMBER_OF_LOGICAL_CORES)
  cmake_host_system_information(RESULT megabytes QUERY TOTAL_PHYSICAL_MEMORY)

  set(limit_file /sys/fs/cgroup/memory.max)
  if(EXISTS ${limit_file})
    file(READ ${limit_file} limit)
    if(limit MATCHES "^[0-9]+")
      math(EXPR limit "${CMAKE_MATCH_0} / 1048576")
      if(limit LESS megabytes)
        set(megabytes ${limit})
      endif()
    endif()
  endif()

  math(EXPR fitting "${megabytes} / 2560")
  if(fitting GREATER cores)
    set(fitting ${cores})
  elseif(fitting LESS 1)
    set(fitting 1)
  endif()
  set(${jobs} ${fitting} PARENT_SCOPE)
endfunction()
