import { textEllipsis } from '#shared/formats/entries'

const maxNamed = 5
/** Of many entries the first ones, by their titles. */
export const nameSome = (titles: readonly (string | null | undefined)[]): string =>
  [
    ...titles.slice(0, maxNamed).map(title => title || textEllipsis),
    ...(titles.length > maxNamed ? [textEllipsis] : []),
  ].join(', ')
