import { isSafeAddress, linkTo, text } from '#client/core'
import { isAddress } from '#shared/exchange/address'
import { type CellProps, type LineEditor, readValue, valuesFor } from '../field-view'

/** Users type addresses as they say them. */
function addressOf(link: string): string {
  if (/^(?:[a-z][\w+.-]*:|\/)/i.test(link)) return link
  return link.includes('@') ? `mailto:${link}` : `https://${link}`
}

/** What a stored link leads to. An unsafe address leads nowhere. */
export const linkToStored = (link: string) => linkTo(isSafeAddress(link) ? addressOf(link.trim()) : link)
export const withoutScheme = (link: string): string =>
  link.replace(/^(?:https?:\/\/(?:www\.)?|mailto:)/i, '').replace(/\/$/, '')

export const linkOf = ({ entry, element }: Pick<CellProps, 'entry' | 'element'>) =>
  readValue(entry, element, 'link') ?? ''

export const linkLine: LineEditor = {
  inputMode: 'url',
  placeholder: () => text('CONTROLS.LINK.ENTER_A_LINK'),
  // What is typed goes on; a pasted address is another one.
  write: (props, initialInput = '') => (isAddress(initialInput) ? '' : linkOf(props)) + initialInput,
  read(typed, props) {
    const link = typed.trim()
    return link === linkOf(props) ? null : valuesFor(props.element, { link: link || null })
  },
}
