import './marked-text.css'
import type { ComponentChildren } from 'preact'
import { toSearchPattern } from '#shared/search/searched-text'
import type { CellProps } from '../field-view'

/** A text in which what a filter looks for is marked, whatever its case and accents. */
export function markText(text: string, terms: readonly string[]): ComponentChildren {
  const wanted = terms.filter(Boolean).map(toSearchPattern)
  if (!wanted.length) return text
  return text.split(new RegExp(`(${wanted.join('|')})`, 'gi')).map((part, index) =>
    index % 2 ? (
      <mark key={index} class="tavrik-highlight-match">
        {part}
      </mark>
    ) : (
      part
    ),
  )
}

/** A cell has one line. Browsers lay out what is cut off, too: one long word from a form held up the whole list. */
const maxInCell = 3000

/** A value as a cell shows it, with what the filter of the open list found in it marked. */
export const markFound = (text: string, { element, context }: CellProps): ComponentChildren =>
  markText(text.slice(0, maxInCell), context.findSearchedTexts?.(element) ?? [])
