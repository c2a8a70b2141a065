/** Gives the styles of one document to another, and waits until they have arrived there. */
export async function copyStyleSheets(from: Document, to: Document): Promise<void> {
  const copies = [...from.querySelectorAll<HTMLLinkElement | HTMLStyleElement>('link[rel=stylesheet], style')].map(
    sheet => {
      const copy = to.importNode(sheet, true)
      // The address of a frame without one of its own is no base for others.
      if (sheet instanceof HTMLLinkElement) copy.setAttribute('href', sheet.href)
      return copy
    },
  )
  const arrived = copies.filter(copy => copy.localName === 'link').map(settled)
  to.head.append(...copies)
  await Promise.all(arrived)
}

const settled = (link: HTMLElement) =>
  new Promise((resolve, reject) => {
    link.addEventListener('load', resolve, { once: true })
    link.addEventListener(
      'error',
      () => reject(new Error(`The styles at ${link.getAttribute('href')} could not be loaded`)),
      { once: true },
    )
  })
