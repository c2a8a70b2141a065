/**
 * Declares only the `markdown` of each example, which `countKeptWords` reads.
 */
declare module 'commonmark-spec' {
  export const tests: readonly { markdown: string }[]
}
