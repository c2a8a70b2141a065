/** Lays a document out in pages, in a frame of its own, and opens the browser's print dialog for that. */
import { layOutPages } from '#client/files'
import styles from './print.css?raw'

/** Carets of others, grips and handles: they belong to the editor, not to the text. */
const tools =
  '.ui-peer, .ProseMirror-separator, .ProseMirror-gapcursor, .column-resize-handle, [role="button"], button, [class*="table-extension-"]'

/** Paper and mails are white, and know neither the themes nor their shades: each colour is written out as light shows it. */
export function writeColors(copy: Element): void {
  const light = document.createElement('div')
  light.className = 'tavrik-light-theme'
  light.hidden = true
  light.append(copy)
  document.body.append(light)
  for (const element of copy.querySelectorAll<HTMLElement>('mark, [data-color]')) {
    const { color, backgroundColor } = getComputedStyle(element)
    if (element.localName === 'mark') element.style.backgroundColor = backgroundColor
    else element.style.color = color
  }
  light.remove()
  copy.remove()
}

export function readText(editor: Element): Element {
  const copy = editor.cloneNode(true) as Element
  // What is pressed to open an entry or a file is a part of the sentence.
  for (const badge of copy.querySelectorAll('button.tavrik-document__badge')) {
    const words = document.createElement('span')
    words.append(...badge.childNodes)
    badge.replaceWith(words)
  }
  writeColors(copy)
  for (const tool of copy.querySelectorAll(tools)) tool.remove()
  for (const element of [copy, ...copy.querySelectorAll('[contenteditable]')])
    element.removeAttribute('contenteditable')
  copy.className = 'document'
  return copy
}

export async function printDocument({ title, editor }: { title: string; editor: Element }): Promise<void> {
  const frame = document.createElement('iframe')
  frame.className = 'tavrik-document__print'
  frame.setAttribute('aria-hidden', 'true')
  document.body.append(frame)
  const page = frame.contentDocument as Document
  const view = frame.contentWindow as Window
  try {
    page.title = title
    page.documentElement.lang = document.documentElement.lang
    page.head.append(Object.assign(page.createElement('style'), { textContent: styles }))
    page.body.append(page.importNode(readText(editor), true))
    await layOutPages(page)
    view.addEventListener('afterprint', () => frame.remove())
    view.focus()
    view.print()
  } catch (error) {
    frame.remove()
    throw error
  }
}
