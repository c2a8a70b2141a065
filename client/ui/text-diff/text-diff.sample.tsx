/*
 * Shows the same change twice: whole, and shortened behind 110 equal letters. The unchanged start
 * is then longer than 53 letters, so it is cut in its middle.
 */
import { TextSnippets } from './text-snippets'

export const title = 'Changed texts'

const before = 'One label for all eight origins. The origin sets the colour, the bird sets the roast.'
const after = 'One label for all nine origins. The origin sets the colour, and the bird says how dark the roast is.'

export const states = {
  Whole: () => <TextSnippets textBefore={before} textAfter={after} />,
  'Shortened for a feed': () => (
    <TextSnippets
      textBefore={`${'Long text that stays. '.repeat(5)}${before}`}
      textAfter={`${'Long text that stays. '.repeat(5)}${after}`}
      shorten
    />
  ),
}
