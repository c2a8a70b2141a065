/*
 * Drives the mind map inside a whole list page in the browser: keys, presses and scrolling go in,
 * and results are read from the DOM, from inline styles or from the store. Each test opens a page
 * of its own with `openMapPage`, which returns once the nodes are drawn. Unless a test brings its
 * own entries and places, the expected coordinates follow from `ideas` and `places`. Changes by
 * other people go through `server.doElsewhere`. Nodes, entries and settings arrive asynchronously,
 * so checks poll where something has to change, and wait for paints where nothing may.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page as browser, cdp, userEvent } from 'vitest/browser'
import { mount, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { hand, middleOf } from '../../core/pointer/testing'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'

const list = aList({ resourceType: 'database', itemName: 'Idea', itemNamePlural: 'Ideas' })
const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Subentries', 'tree')]
/**
 * The uuid doubles as the title, so one name finds both the card and the stored entry. `parents`
 * runs from the outermost idea down to the direct parent, which comes last. The keys that start
 * with `tree_` hold the values of the `tree` field, and `title_text` that of `title`.
 */
const idea = (uuid: string, path: string, parents: string[] = [], children: string[] = []) =>
  anEntry(uuid, {
    displayString: uuid,
    title_text: uuid,
    tree_connected: true,
    tree_path: path,
    tree_parents: parents,
    tree_references: children,
  } as Partial<ListEntry>)
const ideas = [
  idea('Shops', '000001', [], ['Window']),
  idea('Window', '000001.000001', ['Shops']),
  idea('Evenings', '000002'),
]
/**
 * Counted from the parent's corner, not from the root's: Window at 300, 0 hangs on Shops at 300,
 * -150, so on the map it stands at 600, -150.
 */
const places = { Shops: { x: 300, y: -150 }, Window: { x: 300, y: 0 }, Evenings: { x: 300, y: 100 } }

interface MapPage {
  roleId?: string
  entries?: readonly ListEntry[]
  nodePositions?: Readonly<Record<string, { x: number; y: number }>>
}
async function openMapPage({ roleId, entries = ideas, nodePositions = places }: MapPage = {}) {
  const view: ListView = {
    id: 1,
    uuid: 'map',
    listId: 1,
    name: 'Map',
    type: viewTypes.MINDMAP_V2,
    isPublic: true,
    settings: { nodePositions },
  }
  const page = await openTestPage({
    lists: [list],
    elements,
    entries: [...entries],
    views: [view],
    ...(roleId && { roleId }),
  })
  // Where a mouse is to reach all of it.
  await browser.viewport(1300, 800)
  const { ListPage } = await import('../../lists/list-page')
  const place = document.createElement('div')
  // Wider than the 700 pixels under which the surface shows just the surroundings of the root, so
  // that there is room for the map to open as a whole. Tests narrow this element to imitate a
  // panel beside the map.
  place.style.cssText = 'display: flex; width: 1200px; height: 700px'
  document.body.append(place)
  const scope = page.scope.child('list')
  mount(scope, place, <ListPage initialList={list as List} initialListElements={elements} />)
  // A test that called `leave` has ended this scope already, so it can be ended twice.
  onTestFinished(() => {
    scope.end()
    place.remove()
  })
  // Takes the first card whose title contains the name, with regard to case. A node out of sight
  // is not drawn, so despite the cast the result can be undefined: poll for it where the map has
  // to scroll or load first.
  const find = (name: string) =>
    [...place.querySelectorAll<HTMLElement>('.tavrik-mindmap-view-v2__node')].find(node =>
      node.querySelector('.tavrik-badge__title')?.textContent?.includes(name),
    ) as HTMLElement
  await expect.poll(() => find('Evenings')).toBeDefined()
  // The add buttons come with the right to edit. A test that sets a role may wait for them in
  // vain, so it goes on without.
  if (!roleId) await expect.poll(() => find('Evenings').querySelector('[aria-label^="Add below"]')).not.toBeNull()
  await painted()
  const settings = async () => (await page.store.listView({ listId: 1, uuid: 'map' }).load()).settings
  /** From the root's corner. */
  const spotOf = (name: string) => {
    // The root's own position is subtracted, because the root moves on its canvas when the ground
    // grows. Inline styles don't change with scrolling either, so a test may scroll between two
    // readings.
    const node = find(name).style
    const root = (place.querySelector('.tavrik-mindmap-view-v2__root') as HTMLElement).style
    return [node, root]
      .map(({ left, top }) => [left, top].map(Number.parseFloat))
      .reduce(([x = 0, y = 0], [rootX = 0, rootY = 0]) => [x - rootX, y - rootY])
  }
  const treeOf = async (uuid: string) => (await page.store.entry({ listId: 1, uuid }).load()) as ListEntry
  // `leave` ends the scope of the list alone, a child of the page's: the store lives on and can
  // still be asked what became of a title.
  return { ...page, place, find, spotOf, settings, treeOf, leave: () => scope.end() }
}

// In the first case Tab hangs Soup on Evenings, Enter puts Bread beside it, Tab hangs Butter on
// Bread, Enter puts Jam beside that. The next Enter opens an idea that the last one ends without a
// title, so it goes and Jam is selected. In the second case Tab ends an empty idea and therefore
// counts for Soup, which gets Bread as its child. Shift and Enter count for Bread in the same way,
// and Escape drops Butter, which is why it is not expected anywhere.
test.each([
  [
    'Enter leads to the next idea beside, Tab to one below, and nothing typed to the end',
    '{Tab}Soup{Enter}Bread{Tab}Butter{Enter}Jam{Enter}{Enter}',
    { Soup: 'Evenings', Bread: 'Evenings', Butter: 'Bread', Jam: 'Bread' },
    'Jam',
  ],
  [
    'a key that ends an idea without a title is meant for the one before',
    '{Tab}Soup{Enter}{Tab}Bread{Enter}{Shift>}{Enter}{/Shift}Butter{Escape}',
    { Soup: 'Evenings', Bread: 'Soup' },
    'Bread',
  ],
])('%s, however fast it is typed', async (_name, keys, expected, selected) => {
  const { find, store } = await openMapPage()
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(() => find('Evenings').querySelector('[aria-current=true]')).not.toBeNull()
  // All keys go out in one call, without waiting for any card: titles have to find their nodes
  // even when they are typed before these exist.
  await userEvent.keyboard(keys)
  const parentsOfNew = async () => {
    const entries = await store.entries({ listId: 1 }).load({})
    const nameOf = (uuid: unknown) => entries.find(entry => entry.uuid === uuid)?.displayString
    // Pairs each new title with the title of its direct parent, the last of `tree_parents`. An
    // idea without a title that was left behind under Evenings or Bread would be one key too many
    // here.
    return Object.fromEntries(
      entries
        .filter(({ uuid }) => !ideas.some(idea => idea.uuid === uuid))
        .map(({ displayString, tree_parents }) => [displayString, nameOf((tree_parents as string[]).at(-1))]),
    )
  }
  await expect.poll(parentsOfNew).toEqual(expected)
  await expect.poll(() => find(selected).querySelector('[aria-current=true]')).not.toBeNull()
})

test('ideas are typed one after the other, each is one step to undo, and a press elsewhere leaves none without a title', async () => {
  const { place, store } = await openMapPage()
  // Cutting off the first three relies on new entries being listed after the given ones.
  const names = async () =>
    (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString).slice(ideas.length)
  const editor = () => place.querySelector('.tavrik-inline-edit-input')
  place.querySelector<HTMLElement>('.tavrik-mindmap-view-v2__root button')?.click()
  for (const name of ['Soup', 'Bread']) {
    // Typing starts once the next empty editor is there. Otherwise the letters could still end up
    // in the title before.
    await expect.poll(() => editor()?.textContent).toBe('')
    await userEvent.keyboard(`${name}{Enter}`)
  }
  await expect.poll(() => editor()?.textContent).toBe('')
  // Soup, Bread and the third idea, which is stored although it has no title yet. This makes sure
  // that the press below has something to remove.
  await expect.poll(names).toHaveLength(3)
  // Focus is taken away between press and release, in the order in which a browser does it when
  // somebody presses beside an editor.
  const mouse = hand('mouse')
  await mouse.down(place.querySelector('.tavrik-mindmap-view-v2__canvas') as Element)
  ;(document.activeElement as HTMLElement).blur()
  await mouse.up()
  await expect.poll(names).toEqual(['Soup', 'Bread'])
  await store.whenChangesAreNoted()
  // One undo takes back Bread together with its title. That Soup alone remains also shows that the
  // idea without a title left no step of its own.
  await store.undo()
  await expect.poll(names).toEqual(['Soup'])
  await store.undo()
  await expect.poll(names).toEqual([])
})

test('a picture that is pasted as all of a new idea names it, so that it stays', async () => {
  const { place, scope, store } = await openMapPage()
  // Nothing is uploaded. The entry that is returned merely satisfies the caller; what counts are
  // the files that it was called with.
  const upload = vi
    .spyOn(scope.service('TavrikFileUploadService'), 'uploadFilesForEntry')
    .mockResolvedValue(ideas[0] as ListEntry)
  place.querySelector<HTMLElement>('.tavrik-mindmap-view-v2__root button')?.click()
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-input')?.textContent).toBe('')
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['x'], 'Shop.png', { type: 'image/png' }))
  // It has to bubble, so that listeners further up than the focused element hear it too.
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  // Nothing was typed, so without the name of the picture this Enter would end an idea without a
  // title, and that is removed.
  await userEvent.keyboard('{Enter}')
  const names = async () => (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString)
  await expect.poll(names).toContain('Shop.png')
  await expect.poll(() => upload.mock.calls[0]?.[0].files).toMatchObject([{ name: 'Shop.png' }])
})

test('Escape that is pressed while the map is still busy with the next title takes that idea back', async () => {
  const { place, store } = await openMapPage()
  const names = async () => (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString)
  // Sent through the browser's own protocol, so that the key is on its way while the page's thread
  // is blocked. An event dispatched from the page would be handled at once instead.
  const { send } = cdp() as unknown as { send(method: string, options: object): Promise<unknown> }
  let pressed: Promise<unknown> | undefined
  const pressMeanwhile = () => {
    pressed = send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Escape', windowsVirtualKeyCode: 27 })
    const from = performance.now()
    // Blocks the thread for a second on purpose: the key has to arrive in the meantime and wait
    // until the map is done with opening the title.
    while (performance.now() - from < 1000);
  }
  // Capturing on an ancestor runs this before the handlers of the card itself, and `once` keeps it
  // from blocking the next title as well.
  place.addEventListener('tavrik-badge-go-into-title-edit-mode', pressMeanwhile, { capture: true, once: true })
  place.querySelector<HTMLElement>('.tavrik-mindmap-view-v2__root button')?.click()
  // First the event must have come, then the key must have been delivered. Without both waits the
  // checks below could look at a map where Escape was not pressed yet.
  await expect.poll(() => pressed).toBeDefined()
  await pressed
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-input')).toBeNull()
  await expect.poll(names).toEqual(['Shops', 'Window', 'Evenings'])
})

test('a new idea is in sight while its title is typed, also beside a high card', async () => {
  const style = document.createElement('style')
  style.textContent = '.tavrik-mindmap-view-v2__node[node-id=Shops] { min-height: 70px }'
  document.head.append(style)
  onTestFinished(() => style.remove())
  // Ideas on both sides of the root, above and below, so that the new one has to find its place
  // among them.
  const around = {
    Shops: { x: -400, y: -100 },
    Soup: { x: 400, y: 100 },
    Lanterns: { x: 400, y: -100 },
    Evenings: { x: -400, y: 100 },
  }
  const entries = Object.keys(around).map((name, index) => idea(name, `00000${index + 1}`))
  const { place, find, settings, store } = await openMapPage({ entries, nodePositions: around })
  await expect.poll(() => find('Shops').offsetHeight).toBe(70)
  place.querySelector<HTMLElement>('.tavrik-mindmap-view-v2__root button')?.click()
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-input')).not.toBeNull()
  await painted()
  // Another card changes while the title is open: the new idea must stay in sight through that as
  // well.
  await store.dispatch(store.entry({ listId: 1, uuid: 'Soup' }).update({ title_text: 'Hot soup' }))
  // Four places were given, so the fifth is that of the new idea. It is measured after this place
  // was stored.
  await expect.poll(async () => Object.keys((await settings())?.nodePositions ?? {}).length).toBe(5)
  const title = place.querySelector('.tavrik-inline-edit-input')?.getBoundingClientRect()
  const canvas = place.querySelector('.tavrik-mindmap-canvas')?.getBoundingClientRect()
  const isInside = title && canvas && title.left > canvas.left && title.right < canvas.right && title.top > canvas.top
  expect(isInside).toBe(true)
})

test('the selected idea stays in sight when its details take a part of the room', async () => {
  const { find, place } = await openMapPage()
  await userEvent.keyboard('{ArrowDown}')
  const middle = () => (({ left, right }) => (left + right) / 2)(find('Evenings').getBoundingClientRect())
  // 600 is half of the 1200 pixels of the page. A precision of -1 lets the middle be up to 5
  // pixels off.
  await expect.poll(middle).toBeCloseTo(600, -1)
  // Half the room is gone, and where the idea stood is now the edge. It has to move to the left to
  // be whole in sight.
  place.style.width = '600px'
  await expect.poll(() => find('Evenings').getBoundingClientRect().right).toBeLessThan(600)
})

test('a map with ideas on one side is whole in sight, also when a panel takes room beside it, until somebody moves it', async () => {
  const { find, place } = await openMapPage()
  const canvas = place.querySelector('.tavrik-mindmap-canvas') as Element
  const root = place.querySelector('.tavrik-mindmap-view-v2__root') as Element
  const left = () => Math.round(root.getBoundingClientRect().left - canvas.getBoundingClientRect().left)
  const room = () => Math.round(canvas.getBoundingClientRect().right - find('Window').getBoundingClientRect().right)
  // The surface moves its middle off the root just as far as is needed to show the ideas at the
  // right. Window then ends 40 pixels before the edge, which is the room kept for its add button.
  expect([left() > 300, room()]).toEqual([true, 40])
  place.style.width = '900px'
  await expect.poll(() => [canvas.clientWidth <= 900, left() >= 40, room()]).toEqual([true, true, 40])
  // Scrolling from code is no press, wheel or key, so the surface still counts as opening. But its
  // middle now lies further from where it began than the 4 map units it tolerates, and so the next
  // change of width centres nothing.
  canvas.scrollLeft += 100
  await painted()
  const moved = left()
  place.style.width = '1000px'
  // Nothing is expected to change, so there is nothing to poll for. Two paints give the new size
  // time to be observed and answered.
  await painted()
  await painted()
  expect(left()).toBe(moved)
})

test('whoever looks at ideas that go sees the rest of the map, not an empty ground', async () => {
  const { place, find, server, store } = await openMapPage({
    entries: [idea('Evenings', '000002'), idea('Tickets', '000003')],
    nodePositions: { ...places, Tickets: { x: 3000, y: 0 } },
  })
  const scroller = find('Evenings').closest('.ui-scroll') as HTMLElement
  // More than can be scrolled: the browser stops at the right end, where Tickets stands, 3000 from
  // the root.
  scroller.scrollLeft = scroller.scrollWidth
  // Tickets is drawn once it comes near sight, so its card proves that the scrolling has arrived.
  await expect.poll(() => find('Tickets')).toBeDefined()
  // Archived by somebody else, Tickets no longer counts for the extent. What is left of the map
  // lies out of sight, and the surface glides back to it, which takes some time: hence the poll
  // below.
  await server.doElsewhere(store.entry({ listId: 1, uuid: 'Tickets' }).deprecate())
  const root = place.querySelector('.tavrik-mindmap-view-v2__root') as HTMLElement
  const isInSight = () => root.getBoundingClientRect().left > scroller.getBoundingClientRect().left
  await expect.poll(isInSight).toBe(true)
})

test('a new idea and its title are one step to undo, and to redo', async () => {
  const { find, place, store } = await openMapPage()
  const names = async () => (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString)
  const before = await names()
  find('Evenings').querySelector<HTMLElement>('[aria-label^="Add below"]')?.click()
  // Typed into the card itself.
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-in-progress')).not.toBeNull()
  await userEvent.keyboard('Lanterns')
  ;(document.activeElement as HTMLElement).blur()
  await expect.poll(names).toContain('Lanterns')
  await store.whenChangesAreNoted()
  // The next step to undo is the creation, not a change of the title: both were noted as one.
  expect(store.getNextChange('undo')?.action).toBe('CREATE_LIST_ENTRY')
  await store.undo()
  await expect.poll(names).toEqual(before)
  // The title is looked for again, so redoing has to bring back more than an empty idea.
  await store.redo()
  await expect.poll(names).toContain('Lanterns')
})

test('what was typed for a node that is still on its way is its title, even if people leave the map', async () => {
  const { find, store, leave } = await openMapPage()
  find('Evenings').querySelector<HTMLElement>('[aria-label^="Add below"]')?.click()
  // Typed right after the click, without waiting for an editor: the letters are held until the
  // node is there.
  await userEvent.keyboard('Lanterns')
  // The browser asks before a reload.
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false)
  leave()
  const titles = async () => (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString)
  await expect.poll(titles).toContain('Lanterns')
  // `dispatchEvent` returns false if a listener cancelled the event, and true otherwise. Now that
  // the title is stored, nobody holds up a reload any more.
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true)
})

test.each([
  ['the map', '', []],
  ['the page', '', []],
  ['the map', 'Lanterns', ['Lanterns']],
  ['the page', 'Lanterns', ['Lanterns']],
])('leaving %s over a new idea with the title "%s" leaves %j', async (left, title, expected) => {
  const { find, place, store, leave } = await openMapPage()
  const titles = async () => (await store.entries({ listId: 1 }).load({})).map(({ displayString }) => displayString)
  const before = await titles()
  find('Evenings').querySelector<HTMLElement>('[aria-label^="Add below"]')?.click()
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-in-progress')).not.toBeNull()
  if (title) await userEvent.keyboard(title)
  // Either way the store stays at hand: ending the scope removes just the list, and `pagehide` is
  // merely announced while the page remains.
  if (left === 'the map') leave()
  else dispatchEvent(new Event('pagehide'))
  await expect.poll(titles).toEqual([...before, ...expected])
  // Looks a second time when all changes are noted, so that an idea that is stored late, or
  // removed late, is noticed too.
  await store.whenChangesAreNoted()
  expect(await titles()).toEqual([...before, ...expected])
})

test('what is typed for a new idea whose branch a colleague archives meanwhile is offered to its writer', async () => {
  const { application, place, find, server, store } = await openMapPage()
  const toast = vi.spyOn(application.get('ToastService'), 'error')
  find('Evenings').querySelector<HTMLElement>('[aria-label^="Add below"]')?.click()
  await expect.poll(() => place.querySelector('.tavrik-inline-edit-in-progress')).not.toBeNull()
  await userEvent.keyboard('Lanterns')
  // The parent goes while the title is still open: neither Enter nor a loss of focus has ended it.
  await server.doElsewhere(store.entry({ listId: 1, uuid: 'Evenings' }).deprecate({}))
  // The whole list of calls is compared, so exactly one message may appear, and it has to carry
  // the typed text.
  await expect
    .poll(() => toast.mock.calls.map(([title, options]) => [title, options?.message]))
    .toEqual([[text('CONTROLS.ARCHIVED_MEANWHILE'), 'Lanterns']])
})

test('a node that is dropped on another one hangs there with its branch, and one undo takes that back', async () => {
  const { find, store, treeOf, spotOf } = await openMapPage()
  const mouse = hand('mouse')
  await mouse.down(find('Shops').querySelector('.tavrik-badge__title') as Element)
  await mouse.move(middleOf(find('Evenings')), 6)
  await mouse.up()
  // Shops now hangs at 400, -100 from Evenings, which stands at 300, 100: that makes 700, 0.
  // Window keeps its 300, 0 from Shops and comes along to 1000, 0.
  await expect
    .poll(() => [spotOf('Shops'), spotOf('Window')])
    .toEqual([
      [700, 0],
      [1000, 0],
    ])
  // Window was not dragged itself, but its parents are stored from the outermost down, so they
  // have to change with those of Shops.
  expect((await treeOf('Window')).tree_parents).toEqual(['Evenings', 'Shops'])
  await store.undo()
  await expect.poll(() => spotOf('Window')).toEqual([600, -150])
  expect((await treeOf('Window')).tree_parents).toEqual(['Shops'])
})

test('a branch that is dragged across the root turns round, and leaves the nodes that others move meanwhile', async () => {
  const { find, place, server, store, settings, spotOf } = await openMapPage()
  const mouse = hand('mouse')
  // Room at its left: at the edge the map would move along.
  ;(place.querySelector('.tavrik-mindmap-canvas') as Element).scrollLeft -= 150
  await mouse.down(find('Shops').querySelector('.tavrik-badge__title') as Element)
  await mouse.moveBy({ x: -400 }, 4)
  // Names Evenings alone, and comes while the mouse still holds Shops. If the drop wrote back all
  // places as they were when the drag began, Evenings would return to 100.
  const moved = store.listView({ listId: 1, uuid: 'map' }).update({ nodePositions: { Evenings: { x: 300, y: 333 } } })
  await server.doElsewhere(moved)
  // Together with the 400 before, this takes Shops from 300 to -300, to the other side of the
  // root.
  await mouse.moveBy({ x: -200 }, 4)
  await mouse.up()
  await expect
    .poll(() => [spotOf('Shops'), spotOf('Window'), spotOf('Evenings')])
    .toEqual([
      [-300, -150],
      [-600, -150],
      [300, 333],
    ])
  await expect.poll(() => store.isQueueEmpty()).toBe(true)
  // Stored places count from the parent. Turning round mirrors Window's 300 to -300, which
  // together with the -300 of Shops gives the -600 seen on the map.
  expect((await settings()).nodePositions).toEqual({
    Shops: { x: -300, y: -150 },
    Window: { x: -300, y: 0 },
    Evenings: { x: 300, y: 333 },
  })
})

test('high cards that have no places yet get some that don’t overlap, and these are stored', async () => {
  const names = ['Shops', 'Window', 'Lanterns', 'Soup', 'Bread', 'Evenings']
  const high = names.map((name, index) => idea(name, `00000${index + 1}`))
  const style = document.createElement('style')
  // As a picture makes them.
  style.textContent = '.tavrik-mindmap-view-v2__node { min-height: 170px }'
  document.head.append(style)
  onTestFinished(() => style.remove())
  const { settings, find } = await openMapPage({ entries: high, nodePositions: {} })
  await expect.poll(async () => Object.keys((await settings())?.nodePositions ?? {}).length).toBe(6)
  const stored = Object.values((await settings())?.nodePositions as typeof places)
  const height = find('Soup').offsetHeight
  // Makes sure that the style took hold: with low cards the check for overlaps would prove little.
  expect(height).toBeGreaterThanOrEqual(170)
  // Compares each pair once. All six hang on the root, so their places share one origin. Two cards
  // of 170 in the same column touch at a distance of 170 and pass; at 169 they overlap.
  const near = stored.flatMap((one, index) =>
    stored.slice(index + 1).filter(({ x, y }) => Math.abs(one.x - x) < 200 && Math.abs(one.y - y) < height),
  )
  expect(near).toEqual([])
})

test('readers see the map, and get no handles', async () => {
  const { place, find } = await openMapPage({ roleId: 'readOnlyListUser' })
  const before = middleOf(find('Evenings'))
  const mouse = hand('mouse')
  await mouse.down(find('Evenings').querySelector('.tavrik-badge__title') as Element)
  await mouse.moveBy({ y: 80 }, 4)
  await mouse.up()
  expect(middleOf(find('Evenings'))).toEqual(before)
  // For those who may edit, `openMapPage` waits for the same "Add below" label, so the selector is
  // known to match where there are handles.
  expect(place.querySelectorAll('[aria-label^="Add below"], [aria-label="New idea"]').length).toBe(0)
})
