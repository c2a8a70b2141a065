/*
 * Checks which element holds the focus after cards are selected, fields are left or entries go out
 * of view. Each test puts a small `main` into the document, focuses something in it, lets the code
 * under test act and reads `document.activeElement`. The last one also needs the collection
 * service, and it polls, because there the focus moves only after a timer.
 */
import { expect, onTestFinished, test } from 'vitest'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { focusCard, keepFocusAmongCards, leaveForCard } from './focus-card'

/** Cards by their names, and whatever else. */
function showMain(html: string): HTMLElement {
  const main = document.createElement('main')
  // `focusCard` searches the first `main` of the document, so one left over from an earlier test
  // would be searched instead.
  onTestFinished(() => main.remove())
  // `[box]` becomes a link whose uuid and text are both "box". Without the `href` the link could
  // not take the focus.
  main.innerHTML = html.replace(/\[(\w+)]/g, '<a class="tavrik-badge" list-entry-uuid="$1" href="#">$1</a>')
  document.body.append(main)
  return main
}

test('the focus goes to the selected card, also from the tick of another one, but not from a text', () => {
  // The hidden card has the same uuid and comes first, so the focus arrives only if that one is
  // passed over.
  const main = showMain('<input type="checkbox"><textarea></textarea><i style="visibility: hidden">[box]</i>[box]')
  const [tick, words, , card] = main.children as unknown as HTMLElement[]
  for (const [from, to] of [
    [tick, card],
    [words, words],
  ]) {
    from?.focus()
    focusCard('box')
    expect(document.activeElement).toBe(to)
  }
})

// In the second case the paragraph holds no card, so the search climbs to the section and stops
// there. That is why `other` isn't chosen, although it stands below the field.
test.each([
  ['the card behind it', '<textarea></textarea>[first][second]', 'first'],
  ['the last one before it', '<section>[first][second]<p><textarea></textarea></p></section>[other]', 'second'],
  ['where people came from, without any card', '<textarea></textarea>', 'origin'],
])('a field among cards is left for %s', (_case, html, expected) => {
  const main = showMain(`${html}<button>origin</button>`)
  const field = main.querySelector('textarea') as HTMLElement
  field.focus()
  leaveForCard(field, main.querySelector('button'))
  expect(document.activeElement?.textContent).toBe(expected)
})

test('a card that leaves the view hands the focus to its neighbour, from the last one back', async () => {
  const { application, scope } = await openTestPage()
  const collection = application.get('CollectionService')
  const entries = ['a', 'b', 'c', 'd'].map(uuid => anEntry(uuid))
  // Set before `keepFocusAmongCards`, which takes the entries visible at its start as the order to
  // find neighbours in.
  collection.setVisibleEntries(entries)
  keepFocusAmongCards(scope)
  const main = showMain('[a][b][c][d]')
  const leave = (...uuids: string[]) => {
    // As rows do that wait for their next entry.
    for (const uuid of uuids)
      main.querySelector<HTMLElement>(`[list-entry-uuid=${uuid}]`)?.style.setProperty('visibility', 'hidden')
    collection.setVisibleEntries(collection.getVisibleEntries().filter(({ uuid }) => !uuids.includes(uuid)))
  }
  main.querySelector<HTMLElement>('[list-entry-uuid=b]')?.focus()
  // From a, b, c, d only a and d are left. The search goes on from the place of b and finds d;
  // once d leaves too, nothing follows it, and the search turns back to a.
  leave('b', 'c')
  await expect.poll(() => document.activeElement?.textContent).toBe('d')
  leave('d')
  await expect.poll(() => document.activeElement?.textContent).toBe('a')
})
