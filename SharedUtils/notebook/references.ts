/**
 * What the text of a page or block refers to, and how references are written:
 *
 *     [[Kraft paper]]  #print  #[[Kraft paper]]    a page, by its title
 *     ((uuid))                                     a block
 *     !((uuid))                                    a task
 *
 * A page and a task can have an alias right behind, in parentheses. Nothing in code, formulas, tags, the names of embeds
 * and the addresses of links is a reference. This is the only place that reads them.
 */
import { isUuid } from '#contract/values'
import { foldTitle } from './titles'

interface ReferenceRange {
  /** Its first character in the text, and the one behind it. */
  start: number
  end: number
  /** As it is written, with its alias. */
  trimmedMatch: string
}
export interface PageReference extends ReferenceRange {
  type: 'page'
  title: string
  alias: string | undefined
}
export interface BlockReference extends ReferenceRange {
  type: 'block'
  uuid: string
}
export interface TaskReference extends ReferenceRange {
  type: 'task'
  uuid: string
  /** Empty where somebody has emptied it. */
  alias: string | undefined
}
export type Reference = PageReference | BlockReference | TaskReference

export const isUUID = isUuid

const uuid = String.raw`[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}`
/** Single brackets belong to it, also one right before the end. */
const bracketedTitle = String.raw`(?:[^[\]\n]|\[(?!\[)|\](?!\](?!\])))+`
/** What can stand behind a "#" without brackets. A full stop ends the sentence, not the title. */
const word = String.raw`[\p{L}\p{N}_](?:[\p{L}\p{N}\p{M}_&+@'’/.-]*[\p{L}\p{N}\p{M}_+])?`
/** A "#" behind anything else is part of a word, a number or an address. */
const beforeHashtag = String.raw`(?<![^\s(["'„“«>*_~+|,;])`
const attribute = String.raw`\s+[a-z_:][\w:.-]*(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>${'`'}]+))?`

const skipped = [
  '(?<fence>`{3,})[^]*?(?:\\k<fence>|$)',
  '(?<code>`{1,2})(?!`)[^]{1,10000}?(?<!`)\\k<code>(?!`)',
  String.raw`\$\$[^]*?\$\$`,
  // The name of what is embedded comes from elsewhere.
  String.raw`<a\s[^<>]*\stavrik-inline=[^<>]*>[^<]*</a>`,
  `</?[a-z][a-z\\d-]*(?:${attribute})*\\s*/?>`,
  // The address of a link or picture.
  String.raw`(?<=\])\([^()\s]*(?:\s+"[^"\n]*")?\)`,
]
const anyReference = new RegExp(
  [
    ...skipped,
    String.raw`!\(\((?<task>${uuid})\)\)`,
    String.raw`\(\((?<block>${uuid})\)\)`,
    String.raw`#?\[\[(?<title>${bracketedTitle})\]\]`,
    `${beforeHashtag}#(?<tag>${word})`,
  ].join('|'),
  'giu',
)
/** Parentheses in pairs stand in it as they are, others behind a backslash. */
const aliasBehind = /\(((?:\\.|[^()\\\n]|\((?:\\.|[^()\\\n])*\))*)\)/y

export function parseReferences(text: string): Reference[] {
  const found: Reference[] = []
  const pattern = new RegExp(anyReference)
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const { task, block, title, tag } = match.groups ?? {}
    const start = match.index
    if (block) {
      found.push({ type: 'block', uuid: block.toLowerCase(), start, end: pattern.lastIndex, trimmedMatch: match[0] })
      continue
    }
    const pageTitle = (title ?? tag)?.trim()
    if (!task && !pageTitle) continue
    aliasBehind.lastIndex = pattern.lastIndex
    const alias = aliasBehind.exec(text)?.[1]?.replace(/\\([\\()])/g, '$1')
    if (alias !== undefined) pattern.lastIndex = aliasBehind.lastIndex
    const end = pattern.lastIndex
    const place = { alias, start, end, trimmedMatch: text.slice(start, end) }
    found.push(
      task ? { type: 'task', uuid: task.toLowerCase(), ...place } : { type: 'page', title: pageTitle ?? '', ...place },
    )
  }
  return found
}

const only =
  <Type extends Reference['type']>(type: Type) =>
  (text: string): Extract<Reference, { type: Type }>[] =>
    parseReferences(text).filter((each): each is Extract<Reference, { type: Type }> => each.type === type)
const unique = <T, Key>(values: readonly T[], keyOf: (value: T) => Key): T[] =>
  [...new Map(values.toReversed().map(value => [keyOf(value), value])).values()].toReversed()

/** Each title once, as it is first written. */
export const getReferencedPageTitles = (text: string): string[] =>
  unique(
    only('page')(text).map(({ title }) => title),
    foldTitle,
  )
export const getReferencedBlockUuids = (text: string): string[] => [
  ...new Set(only('block')(text).map(({ uuid }) => uuid)),
]
export const getReferencedTaskUuids = (text: string): string[] => [
  ...new Set(only('task')(text).map(({ uuid }) => uuid)),
]

function replace<T extends Reference>(text: string, references: readonly T[], write: (reference: T) => string): string {
  let [replaced, done] = ['', 0]
  for (const reference of references) {
    replaced += text.slice(done, reference.start) + write(reference)
    done = reference.end
  }
  return replaced + text.slice(done)
}
export const replacePageReferences = (text: string, write: (reference: PageReference) => string): string =>
  replace(text, only('page')(text), write)
/** Without `allowEmptyAlias` empty parentheses behind a task stay where they are. */
export const replaceTaskReferences = (
  text: string,
  write: (reference: TaskReference) => string,
  { allowEmptyAlias = false }: { allowEmptyAlias?: boolean } = {},
): string =>
  replace(text, only('task')(text), reference =>
    reference.alias === '' && !allowEmptyAlias ? `${write({ ...reference, alias: undefined })}()` : write(reference),
  )

export const getSyntaxForPageReferenceWithoutHashtag = (title: string): string => `[[${title.trim()}]]`
const isWord = new RegExp(`^${word}$`, 'u')
/** "#print", or "#[[Kraft paper]]" where the title would end too early. */
export const getDefaultSyntaxForPageReference = (title: string): string =>
  isWord.test(title.trim()) ? `#${title.trim()}` : `#${getSyntaxForPageReferenceWithoutHashtag(title)}`
/** On one line. The text between the parentheses is read back as it was. */
export function getSyntaxForAlias(alias: string): string {
  const line = alias.replace(/(?<!\s)\s*\n\s*/g, ' ')
  const asItIs = `(${line})`
  aliasBehind.lastIndex = 0
  const isReadBack = !line.includes('\\') && aliasBehind.exec(asItIs)?.[0] === asItIs
  return isReadBack ? asItIs : `(${line.replace(/[\\()]/g, '\\$&')})`
}
export const getSyntaxForBlockReference = (blockUuid: string): string => `((${blockUuid}))`
export const getSyntaxForTaskReference = (taskUuid: string): string => `!((${taskUuid}))`

/** Lets every reference to a page follow its new title, each in the form that it has. */
export const renameInText = (text: string, oldTitle: string, newTitle: string): string =>
  replacePageReferences(text, ({ title, alias, trimmedMatch }) => {
    if (foldTitle(title) !== foldTitle(oldTitle)) return trimmedMatch
    const write = trimmedMatch.startsWith('#')
      ? getDefaultSyntaxForPageReference
      : getSyntaxForPageReferenceWithoutHashtag
    return write(newTitle) + (alias === undefined ? '' : getSyntaxForAlias(alias))
  })

// ---- Plain mentions

const letter = /[\p{L}\p{N}\p{M}_]/u
/** Where the text names a title without referring to it: whole words, without case. */
export function findMentions(text: string, title: string): { start: number; end: number }[] {
  const wanted = title.trim()
  if (!wanted || !text.toLowerCase().includes(wanted.toLowerCase())) return []
  const pattern = new RegExp(
    `${skipped.join('|')}|(?<mention>${wanted.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')})`,
    'giu',
  )
  const references = parseReferences(text)
  return [...text.matchAll(pattern)].flatMap(({ index, 0: match, groups }) => {
    const start = index
    const end = index + match.length
    const isPartOfWord =
      (letter.test(match[0] ?? '') && letter.test(text[start - 1] ?? '')) ||
      (letter.test(match.at(-1) ?? '') && letter.test(text[end] ?? ''))
    const isInReference = references.some(reference => start < reference.end && end > reference.start)
    return groups?.mention && !isPartOfWord && !isInReference ? { start, end } : []
  })
}
export function replaceMentions(text: string, title: string, reference: string): string {
  let [replaced, done] = ['', 0]
  for (const { start, end } of findMentions(text, title)) {
    replaced += text.slice(done, start) + reference
    done = end
  }
  return replaced + text.slice(done)
}

// ---- References that are being typed

export interface PartialMatch {
  /** What stands between the trigger and its end. */
  query: string
  queryStart: number
  /** The trigger. */
  beforeQuery: string
  /** The brackets that close it, also where nobody has typed them yet. */
  afterQuery: string
  /** What a choice takes the place of. */
  fullMatchStart: number
  fullMatchEnd: number
}
export interface CaretInText {
  text: string
  caretPosition: number
}

/** `before` ends at the caret and has the trigger and the query so far; `behind` begins there and has the rest of it. */
const makePartialMatch =
  (before: RegExp, behind: RegExp, closing: string) =>
  ({ text, caretPosition }: CaretInText): PartialMatch | undefined => {
    const typed = before.exec(text.slice(0, caretPosition))
    if (!typed) return undefined
    const [, trigger = '', begun = ''] = typed
    const [whole = '', rest = ''] = behind.exec(text.slice(caretPosition)) ?? []
    const queryStart = caretPosition - begun.length
    return {
      query: begun + rest,
      queryStart,
      beforeQuery: trigger,
      afterQuery: closing,
      fullMatchStart: queryStart - trigger.length,
      fullMatchEnd: caretPosition + whole.length,
    }
  }
const matchBracketedPage = makePartialMatch(/(#?\[\[)((?:(?!\[\[|\]\])[^\n])*)$/, /^([^[\]\n]*)\]\]/, ']]')
const matchHashtag = makePartialMatch(
  new RegExp(`${beforeHashtag}(#)([^\\s#()[\\]]*)$`, 'u'),
  /^([\p{L}\p{N}\p{M}_-]*)/u,
  '',
)
const behindUuid = /^([^()\n]*)\)\)/

export const matchPartialActionForAutocomplete = makePartialMatch(/(?<!\S)(\/)((?:[^\s/][^/\n]*)?)$/, /^()/, '')
export const matchPartialPageNameForAutocomplete = (caret: CaretInText): PartialMatch | undefined =>
  matchBracketedPage(caret) ?? matchHashtag(caret)
export const matchPartialBlockNameForAutocomplete = makePartialMatch(/(?<!!)(\(\()([^()\n]*)$/, behindUuid, '))')
export const matchPartialTaskNameForAutocomplete = makePartialMatch(/(!\(\()([^()\n]*)$/, behindUuid, '))')
