/** A list as a graph. */
export {}
