/*
 * Checks how key presses are matched to shortcuts, how keys are written out, and how a search
 * finds its words in a text. `press` builds the events from strings, and the platform is passed to
 * `scopesFor` explicitly, so that the results do not depend on the device that runs the tests.
 */
import { expect, test } from 'vitest'
import { eventMatchesShortcutVariant, getReadableKeysFromVariant, scopesFor } from './match'
import { findWords, hasWords } from './search-words'
import { type Shortcut, shortcutScopes } from './shortcuts'

/** As a keyboard sends it: `Ctrl+Shift+Z`. */
function press(keys: string): KeyboardEvent {
  const names = keys.split('+')
  const key = names.at(-1) as string
  const held = {
    ctrlKey: names.includes('Ctrl'),
    metaKey: names.includes('Cmd'),
    altKey: names.includes('Alt'),
    shiftKey: names.includes('Shift'),
  }
  // A capital letter has the same number as its key, such as 90 for `Z`, so letters must be
  // written large here.
  return { key, keyCode: key === 'Space' ? 32 : key.charCodeAt(0), ...held } as KeyboardEvent
}

test.each([
  ['Ctrl+Z', 'UNDO', undefined],
  ['Cmd+Z', undefined, 'UNDO'],
  ['Ctrl+Shift+Z', undefined, undefined],
  ['Cmd+Shift+Z', undefined, 'REDO'],
  ['Ctrl+Y', 'REDO', undefined],
  ['Ctrl+Shift+Space', 'OPEN_QUICK_ADD', undefined],
  ['Cmd+K', undefined, 'OPEN_SHORTCUT_DIALOG'],
  ['K', undefined, undefined],
])('%s is %s, and %s on a Mac', (keys, elsewhere, onMac) => {
  const find = (mac: boolean) => {
    const shortcuts: readonly Shortcut[] = scopesFor(shortcutScopes, mac).globalScope.shortcuts
    return shortcuts.find(({ variants }) => variants.some(variant => eventMatchesShortcutVariant(press(keys), variant)))
      ?.action
  }
  expect([find(false), find(true)]).toEqual([elsewhere, onMac])
})

test('a key that is given by its name is the same with Shift, and no two shortcuts of a scope have the same keys', () => {
  // `Shift` is compared only for variants with a `keyCode`: typing `!` may need it.
  expect(eventMatchesShortcutVariant(press('Shift+!'), { key: '!' })).toBe(true)
  for (const { shortcuts } of Object.values(scopesFor(shortcutScopes, true))) {
    const all = shortcuts.flatMap(({ variants }) =>
      variants.map(variant => getReadableKeysFromVariant(variant).join('+')),
    )
    // A repeated entry is missing from the set, so the lists differ in length.
    expect(all).toEqual([...new Set(all)])
  }
})

// The names of held keys come in a fixed order, not in that of the object: `shift` before `meta`
// still reads `Cmd Shift Z`.
test.each([
  [{ keyCode: 90, shift: true, meta: true }, 'Cmd Shift Z'],
  [{ key: '+', ctrl: true, alt: true }, 'Ctrl Alt +'],
  [{ keyCode: 1 }, 'Unknown'],
])('%o reads %s', (variant, text) => expect(getReadableKeysFromVariant(variant).join(' ')).toBe(text))

// Case does not matter but order does: `k ctrl` marks nothing in `Ctrl K`.
test.each([
  ['add entry', 'Add a new entry', '[Add] a new [entry]'],
  ['Ctrl+K', 'Ctrl K', '[Ctrl] [K]'],
  ['k ctrl', 'Ctrl K', 'Ctrl K'],
  ['', 'Ctrl K', 'Ctrl K'],
])('a search for %s in %s finds %s', (search, text, found) => {
  const pieces = findWords(search, text).map(({ string, matches }) => (matches ? `[${string}]` : string))
  expect(pieces.join('')).toBe(found)
  expect(hasWords(search, text)).toBe(found.includes('['))
})
