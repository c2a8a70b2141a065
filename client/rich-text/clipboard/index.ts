/**
 * The one way in which formatted text goes to the clipboard, and comes back from it: notes, documents, notebooks and cells.
 * As HTML it arrives whole in any other text of the product; elsewhere that reads as it does here. Beside it stands the same
 * as plain text, one line a line.
 */
import { ClipboardService } from '#client/core'
import { writeLines } from './write-lines'

export { writeLines }

/** Says that the HTML is all of a text of ours, and out of which one it was copied. */
const originAttribute = 'data-copied-from'
/** The plain text beside it is its source. */
const markdownOrigin = 'markdown'

const parse = (html: string): HTMLElement => new DOMParser().parseFromString(html, 'text/html').body

export const writeHtmlLines = (html: string): string => writeLines(parse(html))

/** The text from which this was copied; nothing, where it comes from another page or program. */
export function findOrigin(html: string): string | undefined {
  if (!html.includes(originAttribute)) return undefined
  return parse(html).querySelector(`[${originAttribute}]`)?.getAttribute(originAttribute) ?? undefined
}
export const isCopiedText = (html: string): boolean => findOrigin(html) !== undefined

export function markOrigin(copy: ParentNode, origin: string): void {
  copy.firstElementChild?.setAttribute(originAttribute, origin)
  // Elsewhere they would lead to a place beside the mail.
  for (const link of copy.querySelectorAll('a[href]')) {
    const address = link.getAttribute('href') ?? ''
    if (URL.canParse(address, location.href)) link.setAttribute('href', new URL(address, location.href).href)
  }
}

/** What colleagues said about a passage stays with its text. */
export function leaveOrigin(html: string): string {
  const body = parse(html)
  for (const passage of body.querySelectorAll('[data-comment-uuid]')) passage.replaceWith(...passage.childNodes)
  return body.innerHTML
}

/** `markdown`: the source of the text, where it has one. */
export function copyText(data: DataTransfer, html: string, markdown?: string): void {
  const copy = parse(html)
  // So there is an element that can say where it comes from.
  if (copy.childNodes.length !== copy.childElementCount) {
    const line = document.createElement('p')
    line.append(...copy.childNodes)
    copy.append(line)
  }
  markOrigin(copy, markdown === undefined ? '' : markdownOrigin)
  data.setData('text/html', copy.innerHTML)
  data.setData('text/plain', markdown ?? writeLines(copy))
}

/** Live contents of a text as it is stored. */
function writeStored(copy: HTMLElement): void {
  for (const place of copy.querySelectorAll('[tavrik-inline-component]')) {
    const link = place.querySelector('a[href]')
    link?.setAttribute('tavrik-inline', place.getAttribute('tavrik-inline-component') ?? '')
    if (link) place.replaceWith(link)
  }
  for (const formula of copy.querySelectorAll<HTMLElement>('.tavrik-math[title]')) formula.textContent = formula.title
  for (const numbers of copy.querySelectorAll('.tavrik-code-block__line-numbers')) numbers.remove()
}

/** What somebody has selected while reading `markup`. The browser copies what goes beyond it. */
export function copySelected(markup: HTMLElement, event: ClipboardEvent): void {
  const selection = getSelection()
  if (!event.clipboardData || event.defaultPrevented || !selection || selection.isCollapsed) return
  const selected = selection.getRangeAt(0)
  const inside = selected.cloneRange()
  if (!markup.contains(selected.startContainer)) inside.setStart(markup, 0)
  // Whoever presses three times selects up to the next paragraph, wherever that is.
  if (!markup.contains(selected.endContainer)) inside.setEnd(markup, markup.childNodes.length)
  if (inside.toString().trim() !== selected.toString().trim()) return
  const copy = document.createElement('div')
  copy.append(inside.cloneContents())
  const { commonAncestorContainer: around } = inside
  let element = around instanceof Element ? around : around.parentElement
  for (; element && element !== markup; element = element.parentElement) {
    const outer = element.cloneNode(false) as Element
    outer.append(...copy.childNodes)
    copy.append(outer)
  }
  writeStored(copy)
  copyText(event.clipboardData, copy.innerHTML)
  event.preventDefault()
}

/** All that is more than lines of words. */
const formats = ':not(p, br, span)'

/** What fields for markdown take as it stands; nothing where the HTML holds more, and has to be converted. */
export function findMarkdown(data: Pick<DataTransfer, 'getData'>): string | undefined {
  const html = data.getData('text/html')
  const origin = findOrigin(html)
  if (origin === undefined) {
    const sheet = ClipboardService.findSheet({ clipboardData: data })
    const areCells = sheet && sheet.querySelectorAll('td, th').length > 1
    return areCells ? undefined : ClipboardService.readText({ clipboardData: data })
  }
  const isSource = origin === markdownOrigin || !parse(html).querySelector(formats)
  return isSource ? data.getData('text/plain') : undefined
}
