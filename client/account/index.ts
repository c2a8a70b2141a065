/** Signing in and all that leads there. Nobody else needs anything of it. */
export {}
