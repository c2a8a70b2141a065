const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** How many letters people see: a face made of four characters is one. */
export const lengthOf = (text: string): number => [...letters.segment(text)].length
