/**
 * Reads a search in the lucene style: `budget "second floor" OR stage:(open OR late) NOT price:[10 TO 20}`.
 * OR binds less than AND, NOT and standing side by side. Marks for boosts, likeness and required terms are read and
 * dropped.
 */
import { LUCENE_IMPLICIT_KEYWORD, type LuceneNode } from '#shared/search/lucene'

const quoted = /"((?:\\.|[^"\\])*)"/y
const word = /((?:\\.|[^\s()[\]{}":^~\\])+)/y
/** In a value a colon begins no field: times have one. */
const value = /((?:\\.|[^\s()[\]{}"^~\\])+)/y
const operators = {
  or: /(?:OR(?=[\s("])|\|\|)\s*(NOT(?=[\s("]))?/y,
  and: /(?:AND(?=[\s("])|&&)\s*(NOT(?=[\s("]))?/y,
  not: /NOT(?=[\s("])/y,
}

/** Throws at what it can't read. */
export function parseQuery(query: string): LuceneNode {
  let position = 0
  function take(pattern: RegExp): RegExpExecArray | null {
    while (/\s/.test(query.charAt(position))) position++
    pattern.lastIndex = position
    const found = pattern.exec(query)
    if (found) position = pattern.lastIndex
    return found
  }
  function fail(): never {
    throw new SyntaxError(`Unexpected ${position < query.length ? `"${query[position]}"` : 'end'} at ${position}`)
  }
  const takeText = (plain: RegExp) => (take(quoted) ?? take(plain))?.[1]?.replace(/\\(.)/g, '$1')

  function readAny(field: string): LuceneNode {
    let left = readAll(field)
    for (let or = take(operators.or); or; or = take(operators.or)) {
      left = or[1]
        ? { left, operator: 'OR NOT', right: readOne(field) }
        : { left, operator: 'OR', right: readAll(field) }
      if (or[1]) left = readAll(field, left)
    }
    return left
  }

  function readAll(field: string, first?: LuceneNode): LuceneNode {
    // Before a NOT at the beginning stands the empty search, which everything meets.
    let left = first ?? (take(operators.not) ? { left: {}, operator: 'NOT', right: readOne(field) } : readOne(field))
    while (!take(/(?=$|\)|OR[\s("]|\|\|)/y)) {
      const and = take(operators.and)
      const operator = and ? (and[1] ? 'AND NOT' : 'AND') : take(operators.not) ? 'NOT' : LUCENE_IMPLICIT_KEYWORD
      left = { left, operator, right: readOne(field) }
    }
    return left
  }

  function readOne(around: string): LuceneNode {
    take(/[+!-](?![\d\s.]|$)/y)
    const start = position
    const name = takeText(word)
    const isNamed = name !== undefined && query[position] === ':' && !/^\d+$/.test(name)
    position = isNamed ? position + 1 : start
    const node = readValue(isNamed ? name : around)
    take(/(?:[~^][\d.]*)+/y)
    return node
  }

  function readValue(field: string): LuceneNode {
    if (take(/\(/y)) {
      const inner = readAny(field)
      return take(/\)/y) ? inner : fail()
    }
    const opening = take(/[[{]/y)?.[0]
    if (!opening) return { field, term: takeText(value) ?? fail() }
    const [term_min, , term_max, closing] = [
      takeText(value) ?? fail(),
      take(/TO\b/y) ?? fail(),
      takeText(value) ?? fail(),
      take(/[\]}]/y)?.[0] ?? fail(),
    ]
    return { field, term_min, term_max, inclusive_min: opening === '[', inclusive_max: closing === ']' }
  }

  if (take(/$/y)) return {}
  const tree = readAny(LUCENE_IMPLICIT_KEYWORD)
  if (!take(/$/y)) fail()
  return tree.operator ? tree : { left: tree }
}
