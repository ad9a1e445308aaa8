# target_resources(TARGET FILE) compiles a resource script and links the result into the target.
