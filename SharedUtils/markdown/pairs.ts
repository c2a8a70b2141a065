/** Words between two pairs of one character: "^^marked^^" and "++inserted++". Pairs nest in each other. */
import type { MarkdownIt, StateInline } from 'markdown-it'

interface Pair {
  name: string
  character: string
  tag: string
}

const isBlank = (character: string | undefined): boolean =>
  character === undefined || character === ' ' || character === '\n'

/**
 * Signs that nothing closes each look through all of the text behind them: thousands of them would take minutes. Beyond so
 * many steps in one paragraph they stay as they are written.
 */
const maxSteps = 100_000
const stepsOf = new WeakMap<StateInline, number>()

const parsePair =
  ({ name, character, tag }: Pair) =>
  (state: StateInline, isSilent: boolean): boolean => {
    const { src, pos: opening, posMax: end } = state
    const isPair = (at: number) =>
      src[at] === character && src[at + 1] === character && src[at - 1] !== character && src[at + 2] !== character
    if (isSilent || !isPair(opening) || isBlank(src[opening + 2]) || end - opening < 5) return false
    if (state.level >= (state.md.options.maxNesting ?? 100)) return false

    state.pos = opening + 2
    let open = 1
    let steps = stepsOf.get(state) ?? 0
    while (state.pos + 1 < end && steps++ < maxSteps) {
      if (isPair(state.pos)) {
        if (!isBlank(src[state.pos - 1])) open--
        else if (!isBlank(src[state.pos + 2])) open++
        if (open === 0) break
      }
      state.md.inline.skipToken(state)
    }
    stepsOf.set(state, steps)
    const closing = state.pos
    state.pos = opening
    if (open > 0) return false

    state.push(`${name}_open`, tag, 1)
    state.pos = opening + 2
    state.posMax = closing
    state.md.inline.tokenize(state)
    state.push(`${name}_close`, tag, -1)
    state.pos = closing + 2
    state.posMax = end
    return true
  }

const addPair = (parser: MarkdownIt, pair: Pair): void => parser.inline.ruler.push(pair.name, parsePair(pair))

export const MarkdownHighlightPlugin = (parser: MarkdownIt): void =>
  addPair(parser, { name: 'highlight', character: '^', tag: 'mark' })
export const MarkdownInsertPlugin = (parser: MarkdownIt): void =>
  addPair(parser, { name: 'insert', character: '+', tag: 'ins' })
