/**
 * Exports nothing and runs nothing; the statement only makes it a module.
 */
export {}
