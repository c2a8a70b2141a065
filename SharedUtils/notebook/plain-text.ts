/** The text of a page or block in one plain line, such as for a path or a menu: what it refers to stands there by name. */
import { writeTablesPlainly } from '../text/markdown-tables'
import { parseReferences, type Reference } from './references'

export type NameReference = (reference: Reference) => string

/** Signs are paired within a line or so: thousands of open ones would else each be looked for in the whole text. */
const markup: readonly (readonly [RegExp, string])[] = [
  [/```[\w-]*\n?|`/g, ''],
  // The words of pictures and links stay, their addresses go.
  [/!?\[([^[\]]*)\]\([^()\s]*(?:\s+"[^"\n]*")?\)/g, '$1'],
  [/<\/?[a-z][^<>]*>/gi, ''],
  // Bounded: a pair is at most 1000 letters apart.
  [/(\*\*|\+\+|~~|\^\^|\$\$)(?=\S)(.{0,1000}?\S)\1/g, '$2'],
  [/(^|[\s(])([*_~])(?=\S)(.{0,1000}?\S)\2(?=$|[\s).,;:!?])/g, '$1$3'],
  [/^[ \t]*(?:#{1,6}|[-*+])\s+/gm, ''],
  [/\\([!-/:-@[-`{-~])/g, '$1'],
  [/\s+/g, ' '],
]
const withoutMarkup = (text: string): string =>
  markup.reduce((plain, [pattern, kept]) => plain.replace(pattern, kept), writeTablesPlainly(text))

/** Names stand there as they are, whatever they contain. */
export function toPlainText(text: string, nameOf: NameReference): string {
  const names: string[] = []
  let [marked, done] = ['', 0]
  for (const reference of parseReferences(text)) {
    marked += `${text.slice(done, reference.start)}\uE000${names.push(nameOf(reference)) - 1}\uE001`
    done = reference.end
  }
  const plain = withoutMarkup(marked + text.slice(done))
  return plain.replace(/\uE000(\d+)\uE001/g, (_, index: string) => names[Number(index)] ?? '').trim()
}

/**
 * Where only the text is at hand, as in lists of other places: pages bear their names in it, tasks and blocks don't. Empty for
 * a block that is nothing but such a reference.
 */
export function nameFromText(text: string): string {
  const name = toPlainText(text, reference => (reference.type === 'page' ? reference.alias || reference.title : '…'))
  return /^[… ]*$/.test(name) ? '' : name
}
