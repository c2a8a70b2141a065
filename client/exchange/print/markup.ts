/** The building blocks of a printed entry, as HTML. Texts are escaped here; markup comes in sanitized. */
import { escapeHtml } from '#shared/text/escape'

/** For what stands between quotation marks. */
export const escapeAttribute = (value: string): string => escapeHtml(value).replaceAll('"', '&quot;')

/** A name, and below it a value. Nothing where there is none. */
export const block = (title: string, content: string, kind = ''): string =>
  content &&
  `<div class="print-list-entry__element${kind && ` print-list-entry__element--${kind}`}"><div class="print-list-entry__element-header"><div class="print-list-entry__element-header__title">${escapeHtml(title)}</div></div>${content}</div>`

export const inDiv = (content: string): string => content && `<div>${content}</div>`
export const list = (items: readonly string[]): string =>
  items.length ? `<ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>` : ''

export const tick = (isChecked: unknown): string =>
  `<i class="fa ${isChecked ? 'fa-check-circle' : 'fa-circle-thin'}"></i>`
