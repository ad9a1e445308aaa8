// The module's own file: everything else comes from the rooms beside it.
