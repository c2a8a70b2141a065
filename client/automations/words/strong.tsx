import type { ComponentChildren } from 'preact'

/** Isolates a name in a sentence, whatever the direction of its script, and marks it for `withStrong`. */
export const isolate = (name: string): string => `\u2068${name}\u2069`

/** Shows isolated names in bold. */
export const withStrong = (sentence: string): ComponentChildren =>
  sentence.split(/\u2068([^\u2069]*)\u2069/).map((piece, index) =>
    index % 2 ? (
      <b key={index} dir="auto">
        {piece}
      </b>
    ) : (
      piece
    ),
  )
