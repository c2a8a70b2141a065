/** The documentation of the API, beside the product it belongs to. Nothing outside needs anything of it. */
export {}
