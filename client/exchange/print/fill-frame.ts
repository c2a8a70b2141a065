/** Lays HTML out in pages, in a frame of its own. It is safe already: texts are escaped, and markup was sanitized. */
import { layOutPages } from '#client/files'
import previewStyles from './preview.css?raw'
import styles from './print.css?raw'

/** In pixels, with a margin. */
const pageWidth = 830

/** The frame is a page of its own, and knows no font of this one. */
function findFonts(rules: Iterable<CSSRule>): string[] {
  return [...rules].flatMap(rule => {
    if (rule instanceof CSSFontFaceRule) return rule.cssText
    return rule instanceof CSSLayerBlockRule ? findFonts(rule.cssRules) : []
  })
}
/** In a page without an address of its own only whole ones lead anywhere. */
const ownFonts = () =>
  [...document.styleSheets]
    .filter(({ href }) => !href || new URL(href).origin === location.origin)
    .flatMap(({ href, cssRules }) =>
      findFonts(cssRules).map(rule =>
        rule.replace(/url\("?([^")]+)"?\)/g, (_, address) => `url("${new URL(address, href ?? location.href).href}")`),
      ),
    )
    .join('\n')

export async function fillFrame(frame: HTMLIFrameElement, title: string, html: string): Promise<void> {
  const page = frame.contentDocument as Document
  const addStyles = (textContent: string) =>
    page.head.append(Object.assign(page.createElement('style'), { textContent }))
  page.title = title
  page.documentElement.lang = document.documentElement.lang
  addStyles(ownFonts() + styles)
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const addContent = () => page.body.replaceChildren(...[...body.childNodes].map(node => page.importNode(node, true)))
  addContent()
  if (!(await layOutPages(page))) addContent()
  // The library reads all styles that are there before it.
  addStyles(previewStyles)
  page.documentElement.style.setProperty('--fit', String(Math.min(1, frame.clientWidth / pageWidth)))
}
