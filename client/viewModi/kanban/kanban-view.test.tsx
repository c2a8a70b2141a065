/*
 * Drives the kanban board in a real browser, through the list page that holds it and against a
 * test server. Nearly all cases begin with openBoard, which shows two cards in the column Open and
 * waits for the first of them. From there a case acts with keys, with pointer events or as a
 * colleague through the server, and then reads the DOM, the store or the actions that the server
 * has got. Results arrive asynchronously, so they are polled for, and the queries are functions
 * that search the page anew each time. The fixtures are shared: a case that needs other fields or
 * entries builds new arrays from them.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ListFilter } from '#client/filters'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { buildCategoriesElementValueExpression } from '#shared/expressions/build'
import { viewTypes } from '#shared/views/view-types'
import { painted } from '../../core/testing'
import { ListPage } from '../../lists/list-page'
import { openTestPage } from '../../testing'

/**
 * Ids count from 1: Open is 1 and Done is 2. Entries refer to a category by this id, in
 * stage_categories.
 */
const categories = ['Open', 'Done'].map((name, index) => ({ id: index + 1, uuid: name, name, colorHex: '#0091ff' }))
const elements = [
  aField('Textfield', 'title', { isPrimary: true }),
  aField('Categories', 'stage', { elementData: { predefinedCategories: categories } }),
]
const lists = [aList({ resourceType: 'database' })]
/**
 * Both stand in Open, Logo before Box by sortOrder 0 and 1. They also hold person 7, though no
 * field in the shared elements shows people; the case about names of people adds that field
 * itself.
 */
const entries = ['Logo', 'Box'].map((name, sortOrder) =>
  anEntry(name, {
    sortOrder,
    displayString: name,
    title_text: name,
    stage_categories: [1],
    people_persons: [7],
  } as EntryValues),
)

/**
 * Further entries come after Logo and Box, so their sortOrder should start at 2 to keep the two in
 * front. Whoever passes other lists and elements must keep a categories field for the board to
 * build its columns from.
 */
async function openBoard(roleId?: string, others: readonly ListEntry[] = [], made = { lists, elements }) {
  // Empty settings name no field to group by, so the view picks one as it opens and saves it. That
  // is the one UPDATE_LIST_VIEW which some cases wait for or count.
  const view: ListView = {
    id: 1,
    uuid: 'view',
    listId: 1,
    name: 'Board',
    type: viewTypes.KANBAN,
    isPublic: true,
    settings: {},
  }
  const page = await openTestPage({
    ...made,
    entries: [...entries, ...others],
    views: [view],
    ...(roleId && { roleId }),
  })
  const place = page.show(
    <div style={{ display: 'flex', height: '600px' }}>
      <ListPage initialList={made.lists[0] as never} initialListElements={made.elements} />
    </div>,
  )
  // Looks the card up at each call, because an element kept from before may have been replaced by
  // a later rendering.
  const card = () => place.querySelector<HTMLElement>('.tavrik-badge[list-entry-uuid=Logo]')
  await expect.poll(card).not.toBeNull()
  return { ...page, place, card }
}

test('who may only read can lift neither a card nor a column', async () => {
  // Opens a board of its own for the role and returns the store's answer about the right beside
  // the number of lifted things, so that both can be compared at once.
  const liftedBy = async (roleId?: string) => {
    const { place, card, store } = await openBoard(roleId)
    // The board asks the same, and has heard by the next frame.
    const right = { listId: 1, permissions: ['updateListEntries', 'updateCategoriesSortOrder'] } as const
    // The constant is deeply readonly through "as const"; the copy gives the call an array of a
    // mutable type.
    const mayMove = await store.currentUser().hasPermissions({ ...right, permissions: [...right.permissions] })
    // One track for Open and one for Done. For a reader the expected 0 also holds before the board
    // knows the rights, which is why a frame is awaited next.
    await expect.poll(() => place.querySelectorAll('[data-track]').length).toBe(mayMove ? 2 : 0)
    await painted()
    card()?.focus()
    // Shift is held while Space is pressed, unlike the plain Space that lifts a card in the next
    // case.
    await userEvent.keyboard('{Shift>} {/Shift}')
    // Counted before Escape, which ends the lifting.
    const lifted = place.querySelectorAll('[data-drag-slot]').length
    await userEvent.keyboard('{Escape}')
    return [mayMove, lifted]
  }
  expect(await liftedBy()).toEqual([true, 1])
  expect(await liftedBy('readOnlyListUser')).toEqual([false, 0])
})

test('keys lead from card to card with the focus, and carry one to the next column', async () => {
  const { place, server, store } = await openBoard()
  const focused = () => document.activeElement?.getAttribute('aria-label')
  const column = () => document.activeElement?.closest('section')?.getAttribute('aria-label')
  // The keys go to cards, so both must be there before the first one is pressed.
  await expect.poll(() => place.querySelectorAll('.tavrik-badge').length).toBe(2)
  for (const name of ['Logo', 'Box']) {
    // Nothing is focused by hand: the first press must find Logo by itself, the second leads on to
    // Box.
    await userEvent.keyboard('{ArrowDown}')
    await expect.poll(focused).toBe(name)
  }
  await userEvent.keyboard(' ')
  // The arrow carries the card only once it is lifted; pressed earlier, it would just move the
  // focus.
  await expect.poll(() => place.querySelector('[data-drag-slot]')).not.toBeNull()
  await userEvent.keyboard('{ArrowRight}')
  // The spoken announcement tells that the card has reached Done, so the second Space lets it go
  // there and not in Open.
  await expect.poll(() => document.querySelector('.tavrik-ui-announcements')?.textContent).toContain('Done')
  await userEvent.keyboard(' ')
  await expect.poll(() => server.actions.map(({ action }) => action)).toContain('REORDER_LIST_ENTRY')
  // Focus must go along with the card, so that a keyboard user can continue from its new place.
  await expect.poll(() => [focused(), column()]).toEqual(['Box', 'Done'])
  // Alone there, it has no new neighbour: its row keeps its place in tables.
  expect((await store.entry({ listId: 1, uuid: 'Box' }).load()).sortOrder).toBe(1)
})

test('a card that is let go on the name of another column stands there, in the first place', async () => {
  const { place, card, store } = await openBoard(undefined, [
    anEntry('Lid', { sortOrder: 2, title_text: 'Lid', stage_categories: [2] } as EntryValues),
  ])
  await expect.poll(() => place.querySelectorAll('.tavrik-badge').length).toBe(3)
  // Dispatches at the middle of the target, as a primary mouse pointer. The events bubble, so
  // listeners further up the page hear them as well.
  const send = (type: string, target: Element) => {
    const { x, y, width, height } = target.getBoundingClientRect()
    const at = { clientX: x + width / 2, clientY: y + height / 2 }
    target.dispatchEvent(new PointerEvent(type, { ...at, isPrimary: true, pointerType: 'mouse', bubbles: true }))
  }
  // The handle in the header of Done, not its area for cards: a drop here has no card beneath it
  // that would tell the position.
  const name = place.querySelector('section[aria-label=Done] [data-track]') as Element
  send('pointerdown', card() as Element)
  send('pointermove', name)
  send('pointerup', name)
  // Lid has sortOrder 2 in Done, so any lower number puts Logo before it. The exact number is left
  // open.
  await expect
    .poll(() => store.entry({ listId: 1, uuid: 'Logo' }).load())
    .toMatchObject({ stage_categories: [2], sortOrder: expect.toSatisfy((order: number) => order < 2) })
})

test('a long column is loaded for paper once the pointer leaves for the menu, and keys lead through all of it', async () => {
  // Orders run from 2 to 131, after Logo and Box. With those two the column holds 132 entries,
  // well below the 2000 up to which the view loads for print.
  const others = Array.from({ length: 130 }, (_, index) =>
    anEntry(`Card ${index}`, {
      sortOrder: index + 2,
      title_text: `Card ${index}`,
      stage_categories: [1],
    } as EntryValues),
  )
  const { application, place } = await openBoard(undefined, others)
  const total = entries.length + others.length
  // Counts the entries that are loaded, not the cards drawn, which may be fewer.
  const count = () => application.get('CollectionService').getVisibleEntries().length
  // Proves that the column starts partly loaded; otherwise the growth below would show nothing.
  expect(count()).toBeLessThan(total)
  // This event does not bubble, so it has to be sent to the root element, where the board listens.
  document.documentElement.dispatchEvent(new MouseEvent('mouseleave'))
  // Loading must be complete before printing starts, since a print handler cannot wait for the
  // server.
  await expect.poll(count).toBe(total)
  dispatchEvent(new Event('beforeprint'))
  await expect.poll(() => place.querySelectorAll('.tavrik-badge').length).toBe(total)
  // Ends the print state, so that it does not last beyond this case.
  dispatchEvent(new Event('afterprint'))
})

test('what a new board settles by itself is nothing to undo', async () => {
  const { server, store } = await openBoard()
  // Without this wait the undo stack would be empty simply because the board had not saved yet.
  await expect.poll(() => server.actions.map(({ action }) => action)).toContain('UPDATE_LIST_VIEW')
  // The save has reached the server, but the store may still be noting it; only after that does an
  // empty stack mean something.
  await store.whenChangesAreNoted()
  expect(store.getNextChange('undo')).toBeUndefined()
})

test('what is typed on while a new column is being made belongs to its first entries', async () => {
  const { place, server } = await openBoard()
  // Plays the server that gives ids to categories by position: Open 1, Done 2 and the new Parked
  // 3. The answer holds all fields of the list, with stage replaced by the version just sent.
  server.answer('PUT lists/:listAllId/elements/:elementAllId', ({ elementData }) => {
    const given = elementData as ListElement['elementData']
    const predefinedCategories = given?.predefinedCategories?.map((category, index) => ({
      ...category,
      id: index + 1,
    }))
    return elements.map(each =>
      each.uuid === 'stage' ? { ...each, elementData: { predefinedCategories } } : each,
    ) as never
  })
  const find = (name: string) => [...place.querySelectorAll('button')].find(({ textContent }) => textContent === name)
  await expect.poll(() => find('Add stage')).toBeDefined()
  await userEvent.click(find('Add stage') as Element)
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT')
  // Typed in one go, without waiting for the server. Parked names the column, Tea becomes its
  // first entry, and "Apple " is still unfinished when the column arrives.
  await userEvent.keyboard('Parked{Enter}Tea{Enter}Apple ')
  const line = () => place.querySelector<HTMLTextAreaElement>('[aria-label=Parked] textarea')
  await expect.poll(() => line()?.value).toBe('Apple ')
  // Goes on in the middle of a text: had the line been replaced or lost its focus or content,
  // "Apple pie" could not come together.
  await userEvent.keyboard('pie')
  await expect.poll(() => line()?.value).toBe('Apple pie')
  expect(document.activeElement).toBe(line())
  await expect.poll(() => place.querySelector('[aria-label=Parked] .tavrik-badge')?.textContent).toContain('Tea')
})

test('a field that a colleague has just made is waited for, not set back for everybody', async () => {
  const { place, server, store } = await openBoard()
  const countSaved = () => server.actions.filter(({ action }) => action === 'UPDATE_LIST_VIEW').length
  const findColumns = () =>
    [...place.querySelectorAll('.tavrik-kanban-view__column')].map(column => column.getAttribute('aria-label'))
  // Lets the board's own first save pass, so that a second one would be noticed at the end.
  await expect.poll(countSaved).toBe(1)
  const settings = { sortByX: 'size', sortByY: null, orderBy: null, aggregateBy: 'COUNT' }
  // The colleague's choice arrives before the field it names. The view has not known "size" so
  // far, so it neither repairs the settings nor lets go of the columns by stage.
  await server.doElsewhere(store.listView({ listId: 1, uuid: 'view' }).update({ settings }))
  // The old columns would match at once; the frame gives the board time to react wrongly first.
  await painted()
  expect(findColumns()).toEqual(['Open', 'Done'])
  // Has just the category Done, so its columns differ from those of stage.
  const size = aField('Categories', 'size', { elementData: { predefinedCategories: categories.slice(1) } })
  await server.change(step =>
    step.set('LIST_ELEMENTS', { listId: 1 }, Object.fromEntries([...elements, size].map(each => [each.uuid, each]))),
  )
  // Neither entry holds a size, hence the column for those without one, ahead of Done.
  await expect.poll(findColumns).toEqual(['No size', 'Done'])
  // Still the first save: a repair would have overwritten the colleague's grouping for everybody.
  expect(countSaved()).toBe(1)
})

test('whoever adds a column to a board of tasks hears that tasks in it are open', async () => {
  // The roles tell which category finishes a task. Done is the single one with "done", so the form
  // can name it.
  const predefinedCategories = categories.map(each => ({
    ...each,
    resourceRole: each.name === 'Done' ? 'done' : 'todo',
  }))
  const stage = aField('Categories', 'stage', { resourceRole: 'stage', elementData: { predefinedCategories } } as never)
  const { place } = await openBoard(undefined, [], {
    lists: [aList({ resourceType: 'taskList' })],
    elements: [elements[0] as ListElement, stage],
  })
  const button = () => [...place.querySelectorAll('button')].find(({ textContent }) => textContent === 'Add stage')
  await expect.poll(button).toBeDefined()
  await userEvent.click(button() as Element)
  await expect.poll(() => place.querySelector('form')?.textContent).toContain('Only “Done” counts as done.')
})

test('columns follow the order of the categories, also one that is given while the board is open', async () => {
  const { place, server } = await openBoard()
  const findColumns = () =>
    [...place.querySelectorAll('.tavrik-kanban-view__column')].map(column => column.getAttribute('aria-label'))
  await expect.poll(findColumns).toEqual(['Open', 'Done'])
  const [title, stage] = elements as [ListElement, ListElement]
  // Ids stay with their names; just the order changes, to Done (2) before Open (1). The field
  // keeps its uuid, so the same board has to take up the new order.
  const elementData = { predefinedCategories: categories.toReversed() }
  await server.change(step => step.set('LIST_ELEMENTS', { listId: 1 }, { title, stage: { ...stage, elementData } }))
  await expect.poll(findColumns).toEqual(['Done', 'Open'])
})

test('what a colleague does while the board is loaded or counted anew is in sight, and counted', async () => {
  const others = ['Sign', 'Lamp'].map((name, index) =>
    anEntry(name, { sortOrder: index + 2, displayString: name, stage_categories: [1] } as EntryValues),
  )
  const { place, server, store, onAnswer, tell } = await openBoard(undefined, others)
  // Gives for each column its count, followed by the labels of its cards. Cards that are in the
  // DOM but hidden are left out, so count and sight are checked against each other.
  const readBoard = () =>
    [...place.querySelectorAll('.tavrik-kanban-view__column')].map(column => [
      column.querySelector('header .ui-count')?.textContent,
      ...[...column.querySelectorAll('.tavrik-badge')].flatMap(card =>
        card.checkVisibility({ visibilityProperty: true }) ? card.ariaLabel : [],
      ),
    ])
  await expect.poll(readBoard).toEqual([['4', 'Logo', 'Box', 'Sign', 'Lamp'], ['0']])
  // Maps a load function to the entry that is archived while the server answers it.
  const toArchive = new Map([['loadForKanbanView', 'Box']])
  // Runs in the midst of an answer, so the change falls between the request and its result. The
  // name is removed before the archiving, as that may itself cause requests, and each entry is to
  // go once.
  onAnswer(async request => {
    const name = request.type === 'loadRequest' ? request.function : ''
    const uuid = toArchive.get(name)
    toArchive.delete(name)
    if (uuid) await server.doElsewhere(store.entry({ listId: 1, uuid }).deprecate())
  })
  const ofList = { resource: 'LIST_ENTRIES', identifiers: { listId: 1 } } as const
  // Makes the board load again, during which Box is archived: 4 entries become 3.
  tell({ name: 'resourceChanged', ...ofList, changes: { reloadNeeded: true } })
  await expect.poll(readBoard).toEqual([['3', 'Logo', 'Sign', 'Lamp'], ['0']])
  // Now the change falls into the counting instead. Bowl is added and Sign goes meanwhile, so 3
  // stays 3 while the cards differ.
  toArchive.set('loadAggregationsForKanbanView', 'Sign')
  // One that the board has not seen yet makes it count.
  const made = { title_text: 'Bowl', sortOrder: 9, stage_categories: [1] } as EntryValues
  await server.doElsewhere(store.entries({ listId: 1 }).create([made]))
  await expect.poll(readBoard).toEqual([['3', 'Logo', 'Lamp', 'Bowl'], ['0']])
})

test('Escape leads from the line that adds entries to the card beside it', async () => {
  const { place } = await openBoard()
  const line = () => place.querySelector<HTMLElement>('[aria-label=Open] textarea')
  await expect.poll(() => place.querySelectorAll('.tavrik-badge').length).toBe(2)
  await expect.poll(line).not.toBeNull()
  line()?.focus()
  await userEvent.keyboard('{Escape}')
  // Box is the last card in Open, next to the line below the column.
  await expect.poll(() => document.activeElement?.getAttribute('aria-label')).toBe('Box')
})

test('pasted lines stand in their order, below a column as well as above it', async () => {
  const { place } = await openBoard()
  const column = () => place.querySelector('[aria-label=Open]') as HTMLElement
  // Handles one paste from the line to the confirmed question. It takes the first text area in the
  // column, which is the upper one once "New" has opened it.
  const paste = async (pasted: string) => {
    await expect.poll(() => column().querySelector('textarea')).not.toBeNull()
    const line = column().querySelector('textarea') as HTMLTextAreaElement
    line.focus()
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    // A scripted paste event reaches the listeners but inserts no text by itself, so the next step
    // puts the text in.
    line.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    document.execCommand('insertText', false, pasted)
    // The question's button is known by "Add" and a number, which keeps it apart from "Add stage".
    const confirm = () =>
      [...document.querySelectorAll('button')].find(({ textContent }) => /^Add \d/.test(textContent ?? ''))
    await expect.poll(confirm).toBeDefined()
    await userEvent.click(confirm() as Element)
    // The question fades away; the next one must not be taken for it.
    await expect.poll(confirm).toBeUndefined()
  }
  const titles = () => [...column().querySelectorAll('.tavrik-badge')].map(card => card.getAttribute('aria-label'))
  await paste('Emil\nMathilda\nBen')
  await expect.poll(titles).toEqual(['Logo', 'Box', 'Emil', 'Mathilda', 'Ben'])
  // Opens the line above the cards for the second paste.
  await userEvent.click(column().querySelector('header [aria-label^="New"]') as Element)
  await paste('Lina\nZoe')
  // Lina stays before Zoe: putting the lines on top one after the other would have turned them
  // round.
  await expect.poll(titles).toEqual(['Lina', 'Zoe', 'Logo', 'Box', 'Emil', 'Mathilda', 'Ben'])
})

test('whoever leaves the line above a long column with the key that adds the entry sees it', async () => {
  // With Logo and Box the column has 62 cards, too many for the height of 600px, so a card can be
  // out of sight.
  const others = Array.from({ length: 60 }, (_, index) =>
    anEntry(`Card ${index}`, { sortOrder: index + 2, title_text: `Card ${index}`, stage_categories: [1] }),
  )
  const { application, place } = await openBoard(undefined, others)
  const column = () => place.querySelector('[aria-label=Open]') as HTMLElement
  await userEvent.click(column().querySelector('header [aria-label^="New"]') as Element)
  await expect.poll(() => document.activeElement?.tagName).toBe('TEXTAREA')
  await userEvent.keyboard('Lens')
  const line = document.activeElement as HTMLElement
  const store = application.get('TavrikStore')
  // Taken before the spy replaces it, so that the delayed version calls the real one and not
  // itself.
  const { dispatch } = store
  // Holds back changes by 100 ms, so that the line has lost its focus before the entry is made.
  vi.spyOn(store, 'dispatch').mockImplementation((async (...given: Parameters<typeof dispatch>) => {
    await new Promise(resolve => setTimeout(resolve, 100))
    return dispatch(...given)
  }) as never)
  // As "Done" on the keyboard of a phone does it.
  line.addEventListener('keydown', () => setTimeout(() => line.blur()))
  await userEvent.keyboard('{Enter}')
  // The card counts as seen when it lies wholly between the top of the window and the bottom of
  // the shown page.
  const isSeen = () => {
    const card = column().querySelector('.tavrik-badge[aria-label=Lens]')?.getBoundingClientRect()
    return card !== undefined && card.top >= 0 && card.bottom <= place.getBoundingClientRect().bottom
  }
  await expect.poll(isSeen).toBe(true)
  // It would have gone by now.
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(isSeen()).toBe(true)
})

test('a column that a formula fills takes no new entries: they would stand elsewhere', async () => {
  const { place, server } = await openBoard()
  // A column takes entries when it holds a text area, so this lists the columns that offer the
  // line.
  const findColumnsToAddTo = () =>
    [...place.querySelectorAll('.tavrik-kanban-view__column:has(textarea)')].map(column => column.ariaLabel)
  await expect.poll(findColumnsToAddTo).toEqual(['Open', 'Done'])
  const [title, stage] = elements as [ListElement, ListElement]
  const formulaData = { expression: buildCategoriesElementValueExpression() }
  // The field stays the same but is now computed, so an entry's column no longer follows from a
  // value given to it.
  await server.change(step => step.set('LIST_ELEMENTS', { listId: 1 }, { title, stage: { ...stage, formulaData } }))
  await expect.poll(findColumnsToAddTo).toEqual([])
})

test('columns have the names also of people whom the list does not tell of, as it is for guests', async () => {
  const { place, server, store } = await openBoard()
  // The id matches the 7 in people_persons. The name comes from this answer alone, as the list has
  // no such person to tell of.
  server.answer('GET users/:userAllId/public', () => ({ id: 7, fullname: 'Tomasz Nowak' }) as never)
  const fields = [...elements, aField('Persons', 'people')]
  // The field is sent before the settings that group by it, so the view already knows it when the
  // choice arrives.
  await server.change(step =>
    step.set('LIST_ELEMENTS', { listId: 1 }, Object.fromEntries(fields.map(each => [each.uuid, each]))),
  )
  const settings = { sortByX: 'people', sortByY: null, orderBy: null, aggregateBy: 'COUNT' }
  await server.doElsewhere(store.listView({ listId: 1, uuid: 'view' }).update({ settings }))
  const findColumns = () =>
    [...place.querySelectorAll('.tavrik-kanban-view__column')].map(column => column.getAttribute('aria-label'))
  await expect.poll(findColumns).toContain('Tomasz Nowak')
})

test('a new card stays in sight where the search does not find it, holds no word of it, and goes with the next search', async () => {
  // A second text field, to notice if the searched word were written into a field that the user
  // did not fill.
  const fields = [...elements, aField('Textfield', 'notes')]
  const { application, place, server } = await openBoard(undefined, [], { lists, elements: fields })
  // Searches in all fields at once, the way a filter over the whole list does.
  const search = (text: string) => {
    const filterTree = { AND: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text } as const] } }
    application.get('CollectionService').setFilter(ListFilter.deserializeFromJSON({ listId: 1, filterTree }, fields))
  }
  const cards = () =>
    [...place.querySelectorAll('.tavrik-badge')].flatMap(card =>
      card.checkVisibility({ visibilityProperty: true }) ? card.ariaLabel : [],
    )
  search('Logo')
  await expect.poll(cards).toEqual(['Logo'])
  place.querySelector<HTMLElement>('[aria-label=Open] textarea')?.focus()
  await userEvent.keyboard('Repair{Enter}')
  // "Repair" does not contain "Logo", yet the card just made must not vanish under the user's
  // hands.
  await expect.poll(cards).toEqual(['Logo', 'Repair'])
  const made = server.actions.find(({ action }) => action === 'CREATE_LIST_ENTRY')?.payload as EntryValues
  // The title is what was typed, and notes stays unset: a new entry takes over values from
  // filters, but not the searched text.
  expect([made.title_text, made.notes_text]).toEqual(['Repair', undefined])
  // A new search ends the exception: Repair goes along with Logo.
  search('Box')
  await expect.poll(cards).toEqual(['Box'])
})
