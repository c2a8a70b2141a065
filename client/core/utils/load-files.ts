/** Scripts and styles from elsewhere, for services that offer nothing better. */
import { device } from '../device'

export const loadScript = (url: string): Promise<void> =>
  arrive(Object.assign(document.createElement('script'), { src: url, async: true }), document)

export const loadStylesheetIntoDocument = ({ url, doc }: { url: string; doc: Document }): Promise<void> =>
  arrive(Object.assign(doc.createElement('link'), { rel: 'stylesheet', href: url }), doc)

/** Windows draws flags as letters. Without an address of the font, people see those. */
export const loadNotoColorEmoji = async ({ url, doc }: { url: string; doc: Document }): Promise<void> => {
  if (url && device.isWindows) await loadStylesheetIntoDocument({ url, doc })
}

function arrive(element: HTMLElement, doc: Document): Promise<void> {
  return new Promise((resolve, reject) => {
    element.addEventListener('load', () => resolve())
    element.addEventListener('error', () => {
      element.remove()
      reject(new Error(`${element.getAttribute('src') ?? element.getAttribute('href')} could not be loaded`))
    })
    doc.head.append(element)
  })
}
