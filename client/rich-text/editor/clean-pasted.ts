/**
 * Takes the looks that words had elsewhere from what is pasted: fonts, sizes, colours and backgrounds. Headings, lists,
 * tables, links and emphasis stay, also where a style alone says it. What was copied out of a text of ours stays whole.
 */
import { isCopiedText } from '../clipboard'

/** Of the page or program that the words come from. */
const foreignAttributes = 'style class id align valign width height border color face size bgcolor'.split(' ')

function emphasisOf({ fontWeight, fontStyle, textDecoration, textDecorationLine }: CSSStyleDeclaration): string[] {
  const isBold = /^(bold|bolder|[6-9]00)$/.test(fontWeight)
  const isStruck = `${textDecoration} ${textDecorationLine}`.includes('line-through')
  return [isBold && 'strong', fontStyle === 'italic' && 'em', isStruck && 's'].filter(name => name !== false)
}
const unwrap = (element: Element) => element.replaceWith(...element.childNodes)

/**
 * Loaded from its own address, it would tell strangers who reads the text, and be gone one day. Those of mails and files
 * have one that leads nowhere from here.
 */
function linkForeignPicture(picture: HTMLImageElement): void {
  const { src } = picture
  if (/^data:/i.test(src) || src.startsWith(`${location.origin}/`)) return
  const name = picture.alt.trim()
  if (!/^https?:/i.test(src)) {
    picture.replaceWith(name)
    return
  }
  const link = Object.assign(document.createElement('a'), { href: src, textContent: name || src })
  picture.replaceWith(picture.closest('a') ? name : link)
}

const levelOf = (element: Element): number =>
  Number(/mso-list:\s*l\d+\s+level(\d)/.exec(element.getAttribute('style') ?? '')?.[1] ?? 0)

/** Word processors may copy the items of lists as paragraphs, with the level in a style and the sign among the words. */
function rebuildLists(body: HTMLElement): void {
  /** From the outermost to the one that the last item stands in. */
  let open: { list: HTMLElement; level: number }[] = []
  for (const paragraph of body.querySelectorAll('p')) {
    const level = levelOf(paragraph)
    if (!level) continue
    const sign = paragraph.querySelector('[style*="mso-list:Ignore" i]')
    const kind = /^\s*\w+[.)]/.test(sign?.textContent ?? '') ? 'ol' : 'ul'
    sign?.remove()
    if (paragraph.previousElementSibling !== open[0]?.list) open = []
    open = open.filter(each => each.level < level || (each.level === level && each.list.localName === kind))
    let inner = open.at(-1)
    if (inner?.level !== level) {
      const list = document.createElement(kind)
      if (inner) inner.list.lastElementChild?.append(list)
      else paragraph.before(list)
      inner = { list, level }
      open.push(inner)
    }
    const item = document.createElement('li')
    inner.list.append(item)
    item.append(paragraph)
  }
}

/** Of chats and plain texts, where a style alone keeps the lines and blanks as they were typed. */
function writeTypedLines(body: HTMLElement): void {
  const styled = '[style*="white-space"]'
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const typed: Text[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const around = text.parentElement?.closest<HTMLElement>(styled)
    if (around && /^(pre|break)/.test(around.style.whiteSpace) && !text.parentElement?.closest('pre')) typed.push(text)
  }
  for (const text of typed) {
    const lines = keepIndents(text.data).split(/\r?\n/)
    text.replaceWith(...lines.flatMap((line, index) => (index ? [document.createElement('br'), line] : [line])))
  }
}

export function cleanPasted(html: string): string {
  if (isCopiedText(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const tag of body.querySelectorAll('style, script, meta, title')) tag.remove()
  rebuildLists(body)
  writeTypedLines(body)
  for (const element of body.querySelectorAll<HTMLElement>('*')) {
    if (element.closest('.tavrik-math, svg')) continue
    const { fontWeight } = element.style
    const isInline = element.matches('span, font')
    // Some programs put all that is copied into one of these, and say that it means nothing.
    const isPlain = element.matches('b, strong') && /^(normal|[1-5]00)$/.test(fontWeight)
    if (isInline)
      for (const name of emphasisOf(element.style)) {
        const emphasis = document.createElement(name)
        emphasis.append(...element.childNodes)
        element.append(emphasis)
      }
    for (const name of foreignAttributes) element.removeAttribute(name)
    if (isInline || isPlain) unwrap(element)
  }
  for (const picture of body.querySelectorAll('img')) linkForeignPicture(picture)
  // A spreadsheet copies a single cell as a table, too.
  const [cell, ...others] = body.querySelectorAll('td, th')
  if (cell && !others.length && cell.textContent?.trim() === body.textContent?.trim())
    body.replaceChildren(...cell.childNodes)
  return body.innerHTML
}

/**
 * Settings and logs say something by their indents, and HTML shows no spaces that follow each other. Browsers copy these
 * as common ones. One space in front of all belongs to words that go into the middle of a line.
 */
export const keepIndents = (text: string): string =>
  text.replace(/(?<=[\r\n])[ \t]+|^(?! \S)[ \t]+| {2,}/g, gap => gap.replaceAll('\t', '    ').replaceAll(' ', '\u00a0'))
