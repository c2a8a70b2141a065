/** How wide columns have to be for what stands in them. Estimated by letters, so that nothing has to be in the page. */
import { clamp, range } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'

/** In pixels. */
const letter = 7.3
/** Dates are written in figures of one width: these, and the signs between them. */
const figure = 8.5
const sign = 4.8
const padding = 22
const signOfHead = 24
const face = { alone: 26, amongOthers: 22 }
const label = 18
const maxHead = 170
const maxForSeveralLabels = 136

/** Least and most, in pixels. Texts can be cut: they go on in the details. */
const bounds: { readonly [Name in FieldTypeName]?: readonly [number, number] } = {
  Textfield: [120, 240],
  Link: [120, 200],
  References: [120, 200],
  Categories: [90, 220],
  Persons: [90, 190],
}
const usualBounds = [72, 260] as const

/** So many entries tell enough of the others. */
const maxSampled = 60
export const sampleOf = (entries: readonly ListEntry[]): readonly ListEntry[] =>
  entries.length <= maxSampled
    ? entries
    : range(maxSampled).map(place => entries[Math.floor((place * entries.length) / maxSampled)] as ListEntry)

function widthOfValue(name: FieldTypeName, text: string): number {
  const parts = text.split(', ')
  if (name === 'Persons')
    return parts.length > 1 ? padding + face.amongOthers * parts.length : padding + face.alone + letter * text.length
  if (name === 'Categories') {
    const width = padding + label * parts.length + letter * parts.join('').length
    // Those that have no room there are counted.
    return parts.length > 1 ? Math.min(width, maxForSeveralLabels) : width
  }
  if (name === 'Date') {
    const { length: signs } = text.match(/[\s/.:]/g) ?? []
    return padding + figure * (text.length - signs) + sign * signs
  }
  return padding + letter * text.length
}

/** In pixels: longer lines are hard to read. */
const maxWhole = 480
/** Where there is room to spare: so wide that no text is cut. */
export const fitWholeTexts = (texts: readonly string[]): number =>
  Math.min(Math.max(...texts.map(text => Math.ceil(padding + letter * text.length))), maxWhole)

/** `texts`: what its cells show, and what stands below them. */
export function fitWidth(element: ListElement, texts: readonly string[]): number {
  const { name } = elementcategoriesById[element.elementcategory as FieldTypeId]
  const head = Math.min(padding + signOfHead + letter * element.name.length, maxHead)
  const [least, most] = bounds[name] ?? usualBounds
  const widest = Math.max(head, ...texts.map(text => (text ? widthOfValue(name, text) : 0)))
  return Math.round(clamp(widest, least, Math.max(most, head)))
}
