/** A list as a dashboard. */
export {}
