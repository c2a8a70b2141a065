/** What every PDF needs, whoever draws it: the page or the server. */
import { memoize, sumBy } from 'es-toolkit'

const wordsBeyond = memoize((letters: number) => new RegExp(`\\S{${letters}}(?=\\S)`, 'gu'))

/**
 * The library takes for ever to break a very long word, and its font has accents only together with their letters.
 * `longestWord`: letters that a column holds.
 */
export const printable = (text: string, longestWord = 60): string =>
  text.normalize().replace(wordsBeyond(longestWord), '$&\u200b')

const [lettersPerLine, maxLinesTogether] = [80, 20]

/** Short ones stay whole on one page. Longer ones would leave too much of a page empty. */
export const staysTogether = (texts: readonly string[]): boolean =>
  sumBy(texts.join('\n').split('\n'), line => Math.ceil(line.length / lettersPerLine) || 1) <= maxLinesTogether

const boxWidth = 9
const frameColor = '#5f6672'

/** A box to tick, since the font has none. `top`: how far below the line it begins, in points. */
export function drawBox(isTicked: boolean, top: number) {
  const frame = {
    type: 'rect',
    x: 0,
    y: top,
    w: boxWidth,
    h: boxWidth,
    r: 1.5,
    lineWidth: 0.7,
    lineColor: frameColor,
  } as const
  const points = [
    { x: 2, y: top + 4.7 },
    { x: 3.9, y: top + 6.7 },
    { x: 7.2, y: top + 2.4 },
  ]
  const tick = { type: 'polyline', lineWidth: 1.1, lineColor: '#000000', points } as const
  return isTicked ? [frame, tick] : [frame]
}
