/** Turns markdown into HTML, that into markdown again, and says whose words are all still there, in their order. */
import { linkTo, sanitizeHtml } from '#client/core'
import { makeTextfieldControlService } from '../../client/rich-text/texts/text-service'

const urls = { getAttributesForLink: ({ url }: { url: string }) => linkTo(url) }
const texts = makeTextfieldControlService({ TavrikUrlService: urls as never })

async function readWords(html: string): Promise<string[]> {
  const body = new DOMParser().parseFromString(await sanitizeHtml(html), 'text/html').body
  for (const block of body.querySelectorAll('p, li, td, th, h1, h2, h3, h4, h5, h6, pre, div, br')) block.after(' ')
  return (body.textContent ?? '').split(/\s+/).filter(Boolean)
}
/** More words may come: the title of a link then stands beside its text. */
function holdsInOrder(words: readonly string[], wanted: readonly string[]): boolean {
  let at = 0
  for (const word of words) if (word === wanted[at]) at++
  return at === wanted.length
}

Object.assign(window, {
  async keepsWords(markdown: string): Promise<boolean> {
    const html = await texts.convertRichText(markdown, 'markdown', 'html')
    const again = await texts.convertRichText(html, 'html', 'markdown')
    const wanted = await readWords(html)
    return holdsInOrder(await readWords(await texts.convertRichText(again, 'markdown', 'html')), wanted)
  },
})
