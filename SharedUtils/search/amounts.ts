/** Finds a number as it stands on the screen: 13.5 is written "13.50", and "13,50" in other countries. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '../entries/rules'

/** Grouped digits, of which the first is no zero, and a fraction. */
const shape = /^(-?[1-9]\d{0,2}(?:[.,]?\d{3})*|-?\d+)(?:[.,](\d+))?$/
/** Behind the decimal point. */
const [shownDigits, maxDigits] = [2, 20]
const besides = /[\s'’\p{Sc}]/gu

/** Undefined where the text is no number, or one that is stored as it was typed. */
export function compileAmount(
  query: string | undefined,
  listElements: readonly ListElement[],
): ((entry: NewEntry) => boolean) | undefined {
  const typed = query?.replace(besides, '') ?? ''
  const [, whole = '', fraction = ''] = shape.exec(typed) ?? []
  if (!whole || /^-?\d+$/.test(query ?? '')) return undefined
  const fields = listElements.flatMap(element => {
    const type = typeNameOf(element)
    if (type === 'Number') return [`${element.uuid}_number` as const]
    return type === 'Formula' ? [`${element.uuid}_value` as const] : []
  })
  const wanted = `${whole.replace(/[.,]/g, '')}.${fraction}`
  const digits = Math.max(shownDigits, Math.min(fraction.length, maxDigits))
  return entry =>
    fields.some(field => {
      const value: unknown = entry[field as keyof NewEntry]
      return typeof value === 'number' && value.toFixed(digits).includes(wanted)
    })
}
