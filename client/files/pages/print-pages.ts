/** What is printed is laid out in pages first, in a frame of its own. */
import pagesScript from './lay-out-pages.ts?worker&url'

const whenLoaded = (element: HTMLElement): Promise<unknown> =>
  new Promise(resolve => {
    element.addEventListener('load', resolve, { once: true })
    element.addEventListener('error', resolve, { once: true })
  })

/** False where that fails, or the script can't be fetched: then the browser breaks the pages itself. */
export async function layOutPages(page: Document): Promise<boolean> {
  await Promise.all([...page.images].filter(({ complete }) => !complete).map(whenLoaded))
  const { documentElement } = page
  const script = page.createElement('script')
  Object.assign(script, { type: 'module', src: new URL(pagesScript, location.href).href })
  return new Promise(resolve => {
    // The script says so itself: a module counts as loaded while it still waits for something.
    const answer = () => resolve(documentElement.dataset.pages === 'ready')
    new MutationObserver(answer).observe(documentElement, { attributeFilter: ['data-pages'] })
    script.addEventListener('error', answer, { once: true })
    page.head.append(script)
  })
}
