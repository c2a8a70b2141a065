import './embeds.css'
import type { ComponentChildren } from 'preact'
import { component, isSafeAddress, linkTo } from '#client/core'
import { Embedded } from './embedded'

type Snippet =
  | { type: 'frame'; src: string; title: string; ratio: string }
  | { type: 'picture'; src: string; alt: string }
  | { type: 'link'; text: string }

/** Of what the server answers only addresses and words count: the elements that show them are ours. */
function readSnippet(html: string): Snippet {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const frame = body.querySelector('iframe')
  const picture = body.querySelector('img')
  if (frame && /^https:/i.test(frame.src)) {
    const [width, height] = [frame.width, frame.height].map(Number)
    return {
      type: 'frame',
      src: frame.src,
      title: frame.title,
      ratio: width && height ? `${width} / ${height}` : '16 / 9',
    }
  }
  if (picture && /^https?:/i.test(picture.src)) return { type: 'picture', src: picture.src, alt: picture.alt }
  return { type: 'link', text: body.textContent?.trim() ?? '' }
}

/** Scripts of the other site run in a frame of their own: it reaches neither this page nor its data. */
const sandbox = 'allow-scripts allow-same-origin allow-popups allow-presentation'

export const OutsideEmbed = component<{ url: string; link: ComponentChildren }>(
  'tavrikOutsideEmbed',
  ({ url$, link$ }, scope) => {
    const ask = async (): Promise<Snippet> =>
      readSnippet((await scope.service('TavrikStore').getExternalOembedSnippet({ url: url$.getValue() })).html)
    const show = (snippet: Snippet) => {
      const url = url$.getValue()
      if (snippet.type === 'link') return <a {...linkTo(url)}>{snippet.text || url}</a>
      if (snippet.type === 'picture')
        return <img class="tavrik-embed__picture" src={snippet.src} alt={snippet.alt} loading="lazy" />
      const { src, title, ratio } = snippet
      // A frame of this very site could take off its own sandbox.
      if (!isSafeAddress(src) || new URL(src).origin === location.origin) return link$.getValue()
      return (
        <iframe
          class="tavrik-embed__frame"
          src={src}
          title={title}
          style={{ aspectRatio: ratio }}
          sandbox={sandbox}
          loading="lazy"
          allowFullScreen
        />
      )
    }
    return () => (
      <Embedded ask={ask} link={link$.getValue()}>
        {show}
      </Embedded>
    )
  },
)
