import { text } from '#client/core'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { type LineEditor, readValue, valuesFor } from '../field-view'

/** For whatever is typed where nothing has a form: in a field for formatted texts "<Jonas>" would be read as markup. */
export function valuesOfPlainText(element: Pick<ListElement, 'uuid' | 'businessData'>, typed: string): EntryValues {
  const { textType = 'plain' } = element.businessData ?? {}
  return valuesFor(element, { text: typed, ...(textType !== 'plain' && { textType: 'plain' }) })
}

export const textLine: LineEditor = {
  placeholder: () => text('CONTROLS.TEXT.ENTER_A_TEXT'),
  write: ({ entry, element }, initialInput) => initialInput || (readValue(entry, element, 'text') ?? ''),
  read(typed, { entry, element }) {
    const words = typed.trim()
    return words === (readValue(entry, element, 'text') ?? '') ? null : valuesOfPlainText(element, words)
  },
  // A line knows neither headings nor a second paragraph: it would take them away.
  canEdit({ entry, element }) {
    const type = readValue(entry, element, 'textType')
    return (!type || type === 'plain') && !readValue(entry, element, 'text')?.includes('\n')
  },
}
