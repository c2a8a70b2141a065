/*
 * Drives entry cards in a real browser page and checks where the focus goes, what gets selected,
 * what is stored and what is drawn. Most tests start from `showCard`, which opens a test page with
 * its entries and draws one card for the first of them; the test of amounts needs fields of its
 * own and builds its page itself. Steps within a test build on each other, since keys go to
 * whatever the step before has left focused. What comes about later is polled, and what must hold
 * at once is expected directly.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { EntryCard } from './entry-card'

/**
 * A title serves as the uuid too, so `read('Logo')` finds the entry titled Logo. Further titles
 * exist as entries but get no card until `reuseFor` is called.
 */
async function showCard(...titles: string[]) {
  const entries = titles.map(title => anEntry(title, { title_text: title, displayString: title } as EntryValues))
  const { application, server, show } = await openTestPage({ entries })
  const store = application.get('TavrikStore')
  const list = await store.list({ id: 1 }).load()
  const entry$ = ObservableValue(entries[0] as ListEntry)
  const place = show(<EntryCard list$={ObservableValue(list)} entry$={entry$} />)
  const pressButton = (name: string) => userEvent.click(place.querySelector(`[aria-label="${name}"]`) as Element)
  // `pressButton` casts away a missing button, so the card has to be drawn before a test may
  // press.
  await expect.poll(() => place.querySelector('[aria-label="More actions"]')).not.toBeNull()
  const read = async (uuid: string) => (await store.entry({ listId: 1, uuid }).load()) as EntryValues
  return {
    application,
    server,
    place,
    pressButton,
    read,
    // Gives the same card another entry, as happens when a row is reused.
    reuseFor: (index: number) => entry$.setValue(entries[index] as ListEntry),
  }
}

test('while entries are selected, a press on the box or Enter selects, and opens nothing', async () => {
  const { application, place } = await showCard('Logo')
  const selection = application.get('CollectionServiceSelectedEntries')
  selection.setEntrySelectionModeActive({ listId: 1, active: true })
  await expect.poll(() => place.querySelector('[aria-label="Select"]')).not.toBeNull()
  const box = place.querySelector('[aria-label="Select"]') as HTMLElement
  const { left, top, width, height } = box.getBoundingClientRect()
  // Clicks whatever lies on top at the middle of the box, so a link or layer covering it would get
  // the press, as it would from a user.
  await userEvent.click(document.elementFromPoint(left + width / 2, top + height / 2) as Element)
  expect(selection.getSelectedListEntryUuids({ listId: 1 })).toEqual(['Logo'])
  ;(place.querySelector('.tavrik-badge') as HTMLElement).focus()
  // Logo is already selected by the click, so Enter takes it out again: the empty list shows that
  // the key reached the selection.
  await userEvent.keyboard('{Enter}')
  expect(selection.getSelectedListEntryUuids({ listId: 1 })).toEqual([])
})

test('F2 edits the title of one card, and leaves several selected ones to the list', async () => {
  const { application, place } = await showCard('Logo', 'Box')
  const selection = application.get('CollectionServiceSelectedEntries')
  const card = place.querySelector('.tavrik-badge') as HTMLElement
  selection.replaceSelection({ listId: 1, selectedUuids: ['Logo', 'Box'] })
  card.focus()
  await userEvent.keyboard('{F2}')
  // With two selected, the focus staying on the card means that no title field was opened.
  expect(document.activeElement).toBe(card)
  selection.replaceSelection({ listId: 1, selectedUuids: ['Logo'] })
  await userEvent.keyboard('{F2}')
  expect(document.activeElement?.role).toBe('textbox')
  await userEvent.keyboard('{Escape}')
  // Where a press has left the focus.
  place.querySelector('a')?.focus()
  // The link has `tabIndex` -1, which keeps it out of the Tab order but lets code focus it. The
  // key then bubbles up to the card's own handler.
  await userEvent.keyboard('{F2}')
  expect(document.activeElement?.role).toBe('textbox')
})

test('a new title goes to the entry where it was begun, with the labels that are typed in it', async () => {
  const { place, pressButton, read, reuseFor } = await showCard('Logo', 'Box')
  await pressButton('More actions')
  // Typed at the end of the title: "Logo" becomes "Logo, round two", and "#Doing" leaves the text
  // and arrives as stage 2. Nothing confirms the edit, so the change of entry that follows has to
  // save it.
  await userEvent.keyboard(', round two #Doing')
  reuseFor(1)
  await expect.poll(() => read('Logo')).toMatchObject({ title_text: 'Logo, round two', stage_categories: [2] })
  // Fails if the title is saved to the entry that the card shows by then instead of the one where
  // typing began.
  expect(await read('Box')).toMatchObject({ title_text: 'Box' })
  await expect.poll(() => place.querySelector('.tavrik-badge__title')?.textContent).toBe('Box')
})

test('keys stay in the actions of a card, and Escape leads back to the button that opened them', async () => {
  const { place, pressButton } = await showCard('Logo')
  const menu = () => document.querySelector('.tavrik-badge-edit-shadow [role=menu]')
  const focused = () => document.activeElement as HTMLElement
  await pressButton('More actions')
  // The actions must be there before Tab is pressed, or there would be nothing to move to.
  await expect.poll(() => menu()?.textContent).toContain('Delete')
  await userEvent.keyboard('{Tab}')
  expect(menu()?.firstElementChild).toBe(focused())
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(focused().role).toBe('textbox')
  // The title is stop 0 and the actions follow. One step back from 0 gives -1, which `at` reads as
  // the last stop, here Delete; one step on from there wraps round to 0.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(focused().textContent).toBe('Delete')
  await userEvent.keyboard('{Tab}')
  expect(focused().role).toBe('textbox')
  await userEvent.keyboard('{Tab}')
  // As an action does that changes its words.
  focused().blur()
  // After the blur the key goes to the body, which the overlay counts as part of the actions, so
  // Escape still ends the edit.
  await userEvent.keyboard('{Escape}')
  await expect.poll(menu).toBeNull()
  await expect.poll(focused).toBe(place.querySelector('[aria-label="More actions"]'))
})

test.each([
  ['Enter on their button', () => userEvent.keyboard('{Enter}')],
  [
    'the key for menus',
    () => document.activeElement?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true })),
  ],
])('%s leads to the actions of a card, where letters find one and rename nothing', async (_which, press) => {
  const { place, read } = await showCard('Logo')
  const button = place.querySelector<HTMLElement>('[aria-label="More actions"]')
  const focused = () => document.activeElement as HTMLElement
  button?.focus()
  await press()
  // Unlike after a click, the focus begins on an action and not in the title.
  await expect.poll(() => focused().role).toBe('menuitem')
  await userEvent.keyboard('{End}')
  expect(focused().textContent).toBe('Delete')
  await userEvent.keyboard('d')
  // Compares just the first letter, so it holds whichever action beginning with D gets the focus.
  expect([focused().role, focused().textContent?.charAt(0)]).toEqual(['menuitem', 'D'])
  await userEvent.keyboard('{Escape}')
  await expect.poll(focused).toBe(button)
  // Had the letter gone to the title field, it would show up here.
  expect(await read('Logo')).toMatchObject({ title_text: 'Logo' })
})

test.each([
  ['FORBIDDEN', 'A change was not saved'],
  // A photo that was added without a connection goes up by itself.
  ['NOT_AVAILABLE_OFFLINE', 'Waits to be saved'],
] as const)('a file that ends with %s is marked: %s', async (error, mark) => {
  const { application, server, place } = await showCard('Logo')
  server.refuseNext('UPLOAD_FILE_FOR_LIST_ENTRY', error, 2)
  const store = application.get('TavrikStore')
  const file = new File(['Four bottles'], 'delivery.txt')
  const upload = store.entry({ listId: 1, uuid: 'Logo' }).uploadFile({ uuid: 'f', file, elementUUID: 'files' })
  // Not awaited, and its rejection is swallowed: the failure is what the test is after, and the
  // mark on the card is its proof.
  store.dispatch(upload, { manualErrorHandling: true }).catch(() => {})
  await expect.poll(() => place.querySelector(`[data-tip="${mark}"]`)).not.toBeNull()
})

test.each([
  ['is named where its list has another one', ['price', 'costs'], 'price$ 500.00'],
  ['speaks for itself where it is the only one', ['price'], '$ 500.00'],
])('an amount of money %s', async (_which, names, shown) => {
  const elementData = { format: { name: 'currency' }, currencyFormat: { code: 'USD' } }
  // Has a value for `price` alone. `costs` matters only by being a second field for money, which
  // makes the card put the name in front.
  const kitchen = anEntry('Kitchen', { price_number: 500 })
  const amounts = names.map(name => aField('Number', name, { elementData }))
  const elements = [aField('Textfield', 'title', { isPrimary: true }), ...amounts]
  const { show } = await openTestPage({ elements, entries: [kitchen] })
  const place = show(<EntryCard list$={ObservableValue(aList())} entry$={ObservableValue(kitchen)} />)
  // `textContent` joins name and amount without a space, hence "price$ 500.00".
  await expect.poll(() => place.querySelector('.tavrik-badge-control-number')?.textContent).toBe(shown)
})
