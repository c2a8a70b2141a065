import { untilEnd } from './cells'

const from = /^(?:vom|from|du|dal|del|с) /i
const between = / ?[–—至到] ?| (?:-|bis|to|until|au|al|até|по) /iu

function split(cell: string): readonly string[] {
  const text = cell.replace(from, '')
  const parts = text.split(between)
  // 2026-12-24 is one date.
  return parts.length > 1 || /\d{4}-\d\d?-\d/.test(text) ? parts : text.split('-')
}

/** Of "28.12. - 3.1.2027" the start lies in the year before, of "2026/12/28〜1/3" the end in the next. */
const near = (year: string, step: 1 | -1): string[] =>
  [0, step].map(by => String(Number(year) + by).padStart(year.length, '0'))

/**
 * What people leave out of a period, put back: "24.-27.12.2026", "28 Dec to 3 Jan 2027", "2026/12/28〜1/3". The first
 * that can be read and doesn't end before it starts is meant.
 */
export function completePeriod(cell: string): string[] {
  const [first = '', second = '', ...rest] = split(cell)
  if (!first || !second || rest.length) return []
  const numbers = /^\d\d?([./])(\d\d?)\1(\d{4}|\d\d)$/.exec(second)
  if (numbers) {
    const [, mark = '', month = '', year = ''] = numbers
    const [, day, ownMonth] = /^(\d\d?)(?:[./](\d\d?))?[./]?$/.exec(first) ?? []
    if (day && ownMonth) return near(year, -1).map(each => [day, ownMonth, each].join(mark) + untilEnd + second)
    if (day && mark === '.') return [[day, month, year].join(mark) + untilEnd + second]
  }
  const named = /^\d\d?\.? (\p{L}+\.?) (\d{4})$/u.exec(second)
  if (named) {
    const [, month = '', year = ''] = named
    const [, day, ownMonth = month] = /^(\d\d?)\.?(?: (\p{L}+\.?))?$/u.exec(first) ?? []
    if (day) return near(year, -1).map(each => `${day} ${ownMonth} ${each}${untilEnd}${second}`)
  }
  const started = /^(\d{4})([-./])(\d\d?)\2\d\d?$/.exec(first)
  if (started) {
    const [, year = '', mark = '', month = ''] = started
    const [, ownMonth, day, sign] = /^(?:(\d\d?) ?[-./月월] ?)?(\d\d?) ?([.日일]?)$/.exec(second) ?? []
    if (day && (ownMonth || sign))
      return near(year, 1).map(each => first + untilEnd + [each, ownMonth ?? month, day].join(mark))
  }
  return [first + untilEnd + second]
}
