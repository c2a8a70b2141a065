/*
 * Pins how references travel between text and structure. Texts are parsed into references, aliases
 * and titles are written out and parsed again to prove the round trip, and renames and mention
 * replacements are compared as whole strings. The autocomplete cases put a caret into half-typed
 * text. The last two tests cover the plain wording of a text, where references are replaced by
 * names.
 */
import { expect, test } from 'vitest'
import { nameFromText, toPlainText } from './plain-text'
import {
  findMentions,
  getDefaultSyntaxForPageReference,
  getSyntaxForAlias,
  matchPartialActionForAutocomplete,
  matchPartialBlockNameForAutocomplete,
  matchPartialPageNameForAutocomplete,
  matchPartialTaskNameForAutocomplete,
  parseReferences,
  renameInText,
  replaceMentions,
} from './references'

const id = '0a1b2c3d-0000-4000-8000-00000000000f'

test.each([
  [
    'both forms of a page',
    'See [[Kraft paper]], #print. And #[[Gift boxes]](boxes)',
    'Kraft paper|print|Gift boxes=boxes',
  ],
  ['brackets in a title', '[[List [a]]] [[b[0]]]', 'List [a]|b[0]'],
  ['hashtags only at the start of words', 'C#x a/#b &#39; #a-b/c. (#d) **#e** # f ##g', 'a-b/c|d|e'],
  [
    'no page in code, formulas, tags and addresses',
    '`#a` ```\n[[b]]\n``` $$#c$$ <i style="color: #fff">x</i> [d](#e) ![f](g)',
    '',
  ],
  ['no page in the name of an embed', '<a href="/x" tavrik-inline="tavrik/list-entry">Type #print [[a]]</a> #b', 'b'],
  ['blocks and tasks', `((${id})) !((${id}))(Call (soon)) !((${id}))()`, `block|task=Call (soon)|task=`],
  ['a smaller sign is no tag', 'a <b and #c> d', 'c'],
  ['what is not finished', '[[a\n]] ((b)) !((c)) [[ ]]', ''],
])('reads %s', (_case, text, expected) => {
  // Shortens a reference to its title or type, with "=" and the alias where there is one. Blocks
  // have no alias field, hence the `in` check. An empty alias still counts, so `()` behind a task
  // gives "task=", while no parentheses give "task".
  const name = (reference: ReturnType<typeof parseReferences>[number]) =>
    (reference.type === 'page' ? reference.title : reference.type) +
    ('alias' in reference && reference.alias !== undefined ? `=${reference.alias}` : '')
  expect(parseReferences(text).map(name).join('|')).toBe(expected)
})

// Paired parentheses stay as they are, but "Call :)" would close too early and is written as
// `(Call :\))`. The " rest)" behind it proves that reading stops at the alias's own parenthesis.
test.each(['Call', 'Call (soon)', 'Call :)', '(', 'a\\b', 'a\\) b', ''])('the alias "%s" is read back', alias => {
  expect(parseReferences(`!((${id}))${getSyntaxForAlias(alias)} rest)`)).toMatchObject([{ alias }])
})
// "v2.0" fits behind a bare "#", whereas "end.", "a(b)" and "a,b" would be cut short and get
// brackets. The comma that follows must stay outside the title.
test.each(['print', 'Kraft paper', 'a(b)', 'v2.0', 'end.', 'Größe', 'R&D', 'a,b'])('#%s leads to its page', title => {
  expect(parseReferences(`x ${getDefaultSyntaxForPageReference(title)}, y`)).toMatchObject([{ title }])
})

test('a page that is renamed takes its references along, each in its form', () => {
  // "#Kraft" gains brackets because the new title has a blank; the alias "it" survives, and code
  // stays untouched.
  expect(renameInText('#Kraft [[kraft]](it) [[Kraft paper]] `[[Kraft]]` Kraft', 'Kraft', 'Brown bag')).toBe(
    '#[[Brown bag]] [[Brown bag]](it) [[Kraft paper]] `[[Kraft]]` Kraft',
  )
})

test('mentions are whole words outside of references', () => {
  const text = 'Kraft paper, kraft papers, [[Kraft paper]], `kraft paper`, (kraft paper)'
  // Only the first mention and the one in parentheses count: "papers" goes on with a letter, and
  // the others lie in a reference or in code. The blank behind the title is trimmed.
  expect(findMentions(text, 'Kraft paper ')).toHaveLength(2)
  expect(replaceMentions(text, 'Kraft paper', '[[K]]')).toBe(
    '[[K]], kraft papers, [[Kraft paper]], `kraft paper`, ([[K]])',
  )
  // A neighbouring letter rules a mention out only where the title itself has a letter at that
  // edge, so a title ending in "+" is found too.
  expect(findMentions('C++ and c++', 'C++')).toHaveLength(2)
  expect(findMentions('an A-B/c? test', 'a-b/C?')).toHaveLength(1)
})

test.each([
  [matchPartialActionForAutocomplete, 'too /bo|', '/', 'bo', 4, 7],
  [matchPartialActionForAutocomplete, 'either/or|', undefined],
  [matchPartialActionForAutocomplete, '1 / 2|', undefined],
  [matchPartialPageNameForAutocomplete, 'a [[Kra|ft]] b', '[[', 'Kraft', 2, 11],
  [matchPartialPageNameForAutocomplete, 'a [[Kra| b', '[[', 'Kra', 2, 7],
  [matchPartialPageNameForAutocomplete, 'a #Kra|', '#', 'Kra', 2, 6],
  [matchPartialPageNameForAutocomplete, '#[[|]]', '#[[', '', 0, 5],
  [matchPartialPageNameForAutocomplete, '[[a]] b|', undefined],
  [matchPartialPageNameForAutocomplete, '# a|', undefined],
  [matchPartialBlockNameForAutocomplete, '((ab|))', '((', 'ab', 0, 6],
  [matchPartialBlockNameForAutocomplete, '!((ab|))', undefined],
  [matchPartialTaskNameForAutocomplete, '!((|))', '!((', '', 0, 5],
] as const)('%o at "%s"', (match, marked, beforeQuery, query?, fullMatchStart?, fullMatchEnd?) => {
  // The "|" marks the caret and is taken out before matching. In "a [[Kra|ft]] b" the caret is at
  // 7 and "ft]]" adds 4, so the match ends at 11; without closing brackets it ends at the caret.
  const caretPosition = marked.indexOf('|')
  const found = match({ text: marked.replace('|', ''), caretPosition })
  if (beforeQuery === undefined) expect(found).toBeUndefined()
  else expect(found).toMatchObject({ beforeQuery, query, fullMatchStart, fullMatchEnd })
})

test('a text is told in one line, with what it refers to by name', () => {
  const text = `**See** [[Kraft]](it), _soon_ !((${id})) snake_case_name\n|A|B|\n|---|:-:|\n|1| |\n## ^^x^^ [y](z) a|b <b>c</b>`
  // The name contains markup on purpose: it must come out unchanged, although the same signs in
  // the text around it are removed.
  const nameOf = (reference: ReturnType<typeof parseReferences>[number]) =>
    reference.type === 'page' ? (reference.alias ?? reference.title) : '**Call** <i>'
  expect(toPlainText(text, nameOf)).toBe('See it, soon **Call** <i> snake_case_name A, B 1 x y a|b c')
})

test('in other places a block is called by its words, and one that only names a task by none', () => {
  const task = '!((34b242d0-8986-4011-9d52-000000000001))'
  expect([nameFromText(`**Ask** ${task} about [[Zucchini]]`), nameFromText(task)]).toEqual(['Ask … about Zucchini', ''])
})
