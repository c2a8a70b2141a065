/** How wide columns have to be for what stands in them. Estimated by letters, so that nothing has to be in the page. */
import { clamp, compact, maxBy, minBy, range, uniqBy } from 'es-toolkit'
import { device } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'

/** In pixels. */
const letter = 7.3
/** In dates and amounts, of which nothing is ever cut. Digits are all of one width there. */
const signs = { digit: 8.3, mark: 5, other: 10 }
const padding = 22
const signOfHead = 24
const face = { alone: 26, amongOthers: 22 }
const label = 18
const maxHead = 170
const maxForSeveralLabels = 136
/** Cells have larger letters on phones and tablets. */
const zoom = (): number => (device.isPhone || device.isTablet ? 16 / 13 : 1)

const holdFigures: readonly FieldTypeName[] = ['Date', 'Number', 'Formula']

/** Least and most, in pixels. Texts can be cut: they go on in the details. */
const bounds: { readonly [Name in FieldTypeName]?: readonly [number, number] } = {
  Textfield: [120, 240],
  Link: [120, 200],
  References: [120, 200],
  Categories: [90, 220],
  Persons: [90, 190],
  ...Object.fromEntries(holdFigures.map(name => [name, [72, 480]])),
}
const usualBounds = [72, 260] as const

/** So many texts tell enough of the others. */
const maxSampled = 60
const sampleOf = (entries: readonly ListEntry[]): readonly ListEntry[] =>
  entries.length <= maxSampled
    ? entries
    : range(maxSampled).map(place => entries[Math.floor((place * entries.length) / maxSampled)] as ListEntry)

/** Of the values that are written alike, one: all others of its kind are as long. */
function findLongest(element: ListElement, entries: readonly ListEntry[]): readonly ListEntry[] {
  const read = (entry: ListEntry, key: string) =>
    (entry as unknown as Record<string, unknown>)[`${element.uuid}_${key}`]
  const { name } = elementcategoriesById[element.elementcategory as FieldTypeId]
  if (name === 'Date')
    return uniqBy(entries, entry => {
      const [start, end] = ['date', 'endDate'].map(key => String(read(entry, key) ?? '').slice(0, 10))
      return [!start, !end, start === end, read(entry, 'hasTime'), read(entry, 'duration')].join()
    })
  const numberOf = (entry: ListEntry) => Number(read(entry, name === 'Formula' ? 'value' : 'number') ?? 0)
  return holdFigures.includes(name) ? compact([minBy(entries, numberOf), maxBy(entries, numberOf)]) : []
}
/** Those whose texts say how wide a column has to be. */
export const findTelling = (element: ListElement, entries: readonly ListEntry[]): readonly ListEntry[] => [
  ...sampleOf(entries),
  ...findLongest(element, entries),
]

/** With two digits for each hour: none of those that were not written is longer. */
function widthOfFigures(written: string): number {
  const text = written.replace(/(?<!\d)\d:/g, '0$&')
  const digits = text.replace(/\D/g, '').length
  const marks = text.replace(/[^\s.,:/’]/g, '').length
  return padding + signs.digit * digits + signs.mark * marks + signs.other * (text.length - digits - marks)
}

function widthOfValue(name: FieldTypeName, text: string): number {
  const parts = text.split(', ')
  if (name === 'Persons')
    return parts.length > 1 ? padding + face.amongOthers * parts.length : padding + face.alone + letter * text.length
  if (name === 'Categories') {
    const width = padding + label * parts.length + letter * parts.join('').length
    // Those that have no room there are counted.
    return parts.length > 1 ? Math.min(width, maxForSeveralLabels) : width
  }
  return holdFigures.includes(name) ? widthOfFigures(text) : padding + letter * text.length
}

/** In pixels: longer lines are hard to read. */
const maxWhole = 480
/** Where there is room to spare: so wide that no text is cut. */
export const fitWholeTexts = (texts: readonly string[]): number =>
  Math.min(Math.max(...texts.map(text => Math.ceil(zoom() * (padding + letter * text.length)))), maxWhole)

/** `texts`: what its cells show, and what stands below them. */
export function fitWidth(element: ListElement, texts: readonly string[]): number {
  const { name } = elementcategoriesById[element.elementcategory as FieldTypeId]
  const head = Math.min(padding + signOfHead + letter * element.name.length, maxHead)
  const [least, most] = bounds[name] ?? usualBounds
  const widest = Math.max(head, ...texts.map(text => (text ? zoom() * widthOfValue(name, text) : 0)))
  return Math.round(clamp(widest, least, Math.max(most, head)))
}
