/*
 * Drives drag and drop in a real browser page, by mouse, finger and keys, and compares what is on
 * show with what the drop reports. Most tests draw columns through `board`, press a handle or an
 * item, move, and poll until the expected order is seen, since drawing follows the input by a
 * frame or more. After a release they wait for `settled` before they look at the end state. The
 * last two tests need no page: they feed boxes and points straight into `indexAt` and `speedAt`.
 */
import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, Scope, setTexts } from '#client/core'
import texts from '#localization/en/ui.drag.json'
import { hand, middleOf, touch } from '../../core/pointer/testing'
import { Drawn } from '../../core/screen/component'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { dragSet } from './drag-set'
import { indexAt } from './places'
import { speedAt } from './scroll-at-edges'
import type { DragSetOptions } from './set'
import { DragHandle, Sortable } from './sortable'

/**
 * The name of a column serves as its element id, its label and what it stands for in a drop, so it
 * has to be usable in a selector.
 */
type Columns = Record<string, readonly string[]>

/** Columns side by side, 120 px high, of items of 30 px. What is dropped becomes their data. */
function board(columns: Columns, options: Partial<DragSetOptions<string, string>> = {}, dir: 'ltr' | 'rtl' = 'ltr') {
  setTexts(texts)
  const services = pageServices()
  const columns$ = ObservableValue(columns)
  // Writes both lists back as an owner of the data would. Within one column `from` and `to` are
  // the same key, and the later entry wins, which is harmless as both lists are equal then.
  const onDrop = vi.fn<DragSetOptions<string, string>['onDrop']>(({ from, source, to, target }) =>
    columns$.setValue({ ...columns$.getValue(), [from]: source, [to]: target }),
  )
  const onClick = vi.fn()
  // The options come last, so a test can put its own `onDrop` in place of the spy.
  const set = dragSet<string, string>(new Scope('set'), { onDrop, ...options })
  const column = ([name, items]: [string, readonly string[]]) => (
    <div key={name} id={name} style="width: 100px; height: 120px; overflow: auto; display: grid">
      <Sortable set={set} of={name} label={name} items={items}>
        {item => (
          <div data-item={item} style="display: flex; height: 30px">
            <DragHandle name={item} />
            <button type="button" style="flex: 1" onClick={onClick}>
              {item}
            </button>
          </div>
        )}
      </Sortable>
    </div>
  )
  const page = show(
    <div dir={dir} style="display: flex; gap: 20px; margin: 80px 20px">
      <Drawn draw={() => Object.entries(columns$.getValue()).map(column)} />
    </div>,
    applicationScope(services),
  )
  const find = (selector: string) => page.querySelector(selector) as HTMLElement
  return {
    columns$,
    onDrop,
    onClick,
    services,
    find,
    item: (name: string) => find(`[data-item=${name}]`),
    handle: (name: string) => find(`[data-item=${name}] [data-drag-handle]`),
    // Goes by the names given at the start, so the order of columns stays fixed. Items have names
    // of one letter, and a column reads as one word: `bac` is b, a, c.
    shown: () => Object.keys(columns).map(name => find(`#${name}`).textContent),
  }
}
const isCopyShown = () => document.querySelector('.tavrik-ui-drag-mirror') !== null
/**
 * The copy, the kept place and the mark on the body go at different moments, so the end of a drag
 * is the absence of all three.
 */
const settled = () =>
  expect.poll(() => document.querySelector('.tavrik-ui-drag-mirror, [data-drag-slot], .tavrik-ui-dragging')).toBeNull()
const said = () => document.querySelector('.tavrik-ui-announcements')?.textContent

test.each(['mouse', 'finger'] as const)(
  'a %s on the handle shows the new order at once, and the drop tells it',
  async kind => {
    const { item, handle, shown, onDrop, find } = board({ left: ['a', 'b', 'c'], right: ['x'] })
    const pointer = hand(kind)
    await pointer.down(handle('a'))
    // 8 px below the middle of b is just past the point where a changes places with it.
    await pointer.move(middleOf(item('b'), { y: 8 }))
    await expect.poll(shown).toEqual(['bac', 'x'])
    expect(find('[data-drag-slot]').textContent).toBe('a')
    await pointer.move(middleOf(find('#right'), { y: 30 }))
    await expect.poll(shown).toEqual(['bc', 'xa'])
    // Until the release the new order is only a preview, and the data is untouched.
    expect(onDrop).not.toHaveBeenCalled()
    await pointer.up()
    await settled()
    expect(onDrop.mock.calls).toEqual([
      [
        {
          item: 'a',
          from: 'left',
          source: ['b', 'c'],
          sourceIndex: 0,
          to: 'right',
          target: ['x', 'a'],
          targetIndex: 1,
          before: 'x',
        },
      ],
    ])
    expect(shown()).toEqual(['bc', 'xa'])
  },
)

test('of what is wider than its frame the copy shows the part in sight, with what stands still there', async () => {
  const { item, handle, find } = board({ left: ['a', 'b'] })
  const frame = find('#left')
  frame.classList.add('ui-scroll')
  item('a').style.width = '900px'
  // Sticky keeps the handle at the left edge of the frame although the row is scrolled by 300 px.
  // The copy has to show it there too, not 300 px out of sight.
  handle('a').style.cssText += 'position: sticky; left: 0'
  frame.scrollLeft = 300
  const pointer = hand('mouse')
  await pointer.down(handle('a'))
  await pointer.move(middleOf(item('b'), { y: 2 }))
  await expect.poll(isCopyShown).toBe(true)
  const copy = document.querySelector('.tavrik-ui-drag-mirror') as HTMLElement
  expect(copy.offsetWidth).toBe(frame.offsetWidth)
  const held = copy.querySelector('[data-drag-handle]') as HTMLElement
  expect(held.getBoundingClientRect().left).toBeCloseTo(copy.getBoundingClientRect().left)
  await pointer.up()
  await settled()
})

test('no drag begins beside the handle, within four pixels, or on what may not move', async () => {
  const { item, handle } = board({ left: ['a', 'b'] }, { moves: item => item !== 'b' })
  const mouse = hand('mouse')
  // One refusal for each round: a press on the item outside its handle, a move of 3 px that stays
  // below the threshold, and an item that `moves` turns down.
  for (const [pressed, y] of [
    [item('a'), 40],
    [handle('a'), 3],
    [handle('b'), -40],
  ] as const) {
    await mouse.down(pressed)
    await mouse.moveBy({ y })
    expect(isCopyShown()).toBe(false)
    await mouse.up()
  }
})

test('a finger on a whole item scrolls, and drags only after it has rested', async () => {
  const { item, find, shown, onClick } = board({ left: [...'abcdefghij'] }, { isWhole: true })
  const finger = hand('finger')
  await finger.down(item('b'))
  // The finger must not move before the copy shows: moving earlier would count as scrolling.
  await expect.poll(isCopyShown).toBe(true)
  await finger.moveBy({ y: -40 })
  await expect.poll(shown).toEqual(['bacdefghij'])
  // A finger going up would normally scroll the list down, so 0 shows that the browser's own
  // scrolling was held off.
  expect(find('#left').scrollTop).toBe(0)
  await finger.up()
  await settled()
  expect(onClick).not.toHaveBeenCalled()

  const from = middleOf(item('d'))
  // The touches are sent without waiting for one another, so that the finger has no time to rest
  // and the gesture stays a swipe.
  await Promise.all([
    touch('touchStart', from),
    ...[20, 50].map(way => touch('touchMove', { ...from, y: from.y - way })),
    touch('touchEnd'),
  ])
  await expect.poll(() => find('#left').scrollTop).toBeGreaterThan(0)
  expect(shown()).toEqual(['bacdefghij'])
})

test('links are dragged as everything else, and a tap that was over before the page heard of it begins nothing', async () => {
  const onDrop = vi.fn()
  const link = (name: string) => (
    <a href={`#${name}`} style="display: block; height: 30px">
      {name}
    </a>
  )
  const page = show(
    <Sortable items={['a', 'b']} isWhole onDrop={onDrop}>
      {link}
    </Sortable>,
    applicationScope(pageServices()),
  )
  const first = page.querySelector('a') as Element

  // Only the timeouts are faked: the frame awaited below still has to come.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Both events are made before the frame and dispatched after it, so the finger is already up
  // when the press is heard. A timer left waiting would then be a hold that nobody is making.
  const tap = ['pointerdown', 'pointerup'].map(
    type => new PointerEvent(type, { pointerType: 'touch', isPrimary: true, bubbles: true }),
  )
  await new Promise(requestAnimationFrame)
  for (const event of tap) first.dispatchEvent(event)
  const waiting = vi.getTimerCount()
  // Real timers return before the expectation, so that a failure leaves no fake ones behind, and
  // the polling further down needs them.
  vi.useRealTimers()
  expect(waiting).toBe(0)

  const mouse = hand('mouse')
  await mouse.down(first)
  await mouse.moveBy({ y: 40 }, 10)
  await mouse.up()
  await settled()
  expect(onDrop.mock.lastCall?.[0].target).toEqual(['b', 'a'])
})

type Board = ReturnType<typeof board>

// Each row ends the drag from another side. After the cancelled touch a new one begins, because
// the test goes on to move and lift the finger.
test.each([
  ['Escape', 'mouse', () => userEvent.keyboard('{Escape}')],
  [
    'the swipe back',
    'mouse',
    ({ services }: Board) => services.get('ApplicationEventBus').emit('tavrik-swipe-navigation:start'),
  ],
  ['the system taking the touch', 'finger', () => touch('touchCancel').then(() => touch('touchStart', { x: 1, y: 1 }))],
] as const)('%s puts it back, and the release neither drops nor clicks', async (_, kind, interrupt) => {
  const page = board({ left: ['a', 'b', 'c'] }, { isWhole: true })
  const pointer = hand(kind)
  // On the handle a finger drags at once, while on the rest of the item it would have to rest
  // first.
  await pointer.down(kind === 'mouse' ? page.item('a') : page.handle('a'))
  await pointer.moveBy({ y: 65 })
  await expect.poll(page.shown).toEqual(['bca'])
  await interrupt(page)
  await settled()
  // Back to where it was pressed, so that press and release meet on one element, which is where a
  // browser would click.
  await pointer.moveBy({ y: -65 })
  await pointer.up()
  expect(page.shown()).toEqual(['abc'])
  expect([page.onDrop.mock.calls, page.onClick.mock.calls]).toEqual([[], []])
  expect(page.services.get('TavrikGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(false)
  // On a busy machine a finger stays down long enough to hold what it meant to tap.
  const tapped = async () => {
    // Taps again only while no click has been counted, so a tap that was taken for a hold is
    // simply repeated.
    if (!page.onClick.mock.calls.length) await pointer.tap(page.item('b'))
    return page.onClick.mock.calls.length
  }
  // Shows that the click held back after the cancelled drag was the only one: later taps get
  // through.
  await expect.poll(tapped).toBeGreaterThan(0)
})

// A column and its gap take 120 px, so 120 leads to the same spot in the right column and 240
// beyond it. On the way out the pointer crosses the right column, which is why a stays there
// unless `revertOnSpill` is set.
test.each([
  ['a copy leaves its own container as it is', { copy: () => true }, 120, ['ab', 'ax']],
  ['a container may refuse', { accepts: () => false }, 120, ['ab', 'x']],
  ['outside it stays where it was shown last', {}, 240, ['b', 'ax']],
  ['or goes back', { revertOnSpill: true }, 240, ['ab', 'x']],
])('%s', async (_, options, way, order) => {
  const { handle, shown } = board({ left: ['a', 'b'], right: ['x'] }, options)
  const mouse = hand('mouse')
  await mouse.down(handle('a'))
  await mouse.moveBy({ x: way, y: -5 }, 6)
  await mouse.up()
  await settled()
  expect(shown()).toEqual(order)
})

test('held below the edge, a long list scrolls to its end', async () => {
  const { handle, shown, find } = board({ left: [...'abcdefghijkl'] })
  const mouse = hand('mouse')
  await mouse.down(handle('a'))
  // 200 px below the middle is 140 px below the edge of a column 120 px high, which `speedAt`
  // turns into 70 px per 100 ms. The mouse then stays still, so the scrolling alone must bring a
  // to the end.
  await mouse.move(middleOf(find('#left'), { y: 200 }))
  await expect.poll(shown).toEqual(['bcdefghijkla'])
  await mouse.up()
  await settled()
  expect(shown()).toEqual(['bcdefghijkla'])
})

test('the new order shows while it is saved and goes when that fails; an item that went meanwhile is not dropped', async () => {
  const { handle, shown, onDrop, columns$ } = board({ left: ['a', 'b'] })
  let refuse = () => {}
  // Replaces the spy's own action, so `columns$` keeps the old order and `ba` can come only from
  // the preview. The promise stays open until `refuse` is called.
  onDrop.mockReturnValue(new Promise((_, reject) => (refuse = () => reject(new Error('No')))))
  const mouse = hand('mouse')
  await mouse.down(handle('a'))
  await mouse.moveBy({ y: 40 })
  await mouse.up()
  await expect.poll(() => document.querySelector('[data-drag-slot]')).toBeNull()
  expect(shown()).toEqual(['ba'])
  refuse()
  await expect.poll(shown).toEqual(['ab'])

  await mouse.down(handle('a'))
  await mouse.moveBy({ y: 40 })
  // The data loses a while it is held. The drop then has nothing to report, and the count of calls
  // below stays at the one from the first drag.
  columns$.setValue({ left: ['b', 'c'] })
  await mouse.up()
  await settled()
  expect([shown(), onDrop.mock.calls.length]).toEqual([['bc'], 1])
})

// The third ArrowDown finds a in the last place already and changes nothing. From right to left
// the second column lies on the left, so ArrowLeft leads there.
test.each([
  ['ltr', ' {ArrowDown}{ArrowDown}{ArrowDown}', 'left, place 3 of 3', '{Enter}', ['bca', 'x']],
  ['ltr', '{Enter}{ArrowDown}{ArrowRight}', 'right, place 2 of 2', ' ', ['bc', 'xa']],
  ['rtl', ' {ArrowLeft}', 'right, place 1 of 2', ' ', ['bc', 'ax']],
  ['ltr', ' {ArrowRight}', 'right, place 1 of 2', '{Escape}', ['abc', 'x']],
] as const)('by keys (%s) "%s" is told as "%s", and the focus goes along', async (dir, keys, told, last, order) => {
  const { handle, shown } = board({ left: ['a', 'b', 'c'], right: ['x'] }, {}, dir)
  handle('a').focus()
  await userEvent.keyboard(keys)
  await drawn()
  // Checked before the last key, because dropping or cancelling announces words of its own.
  expect(said()).toBe(told)
  await userEvent.keyboard(last)
  await settled()
  await painted()
  expect(shown()).toEqual(order)
  expect(document.activeElement).toBe(handle('a'))
})

// The second box reaches from 20 to 100, so its middle is 60. With the slot at 0, 59 gives 1 + 0 -
// 1 = 0 and 61 gives 1 + 1 - 1 = 1. Without a slot nothing is subtracted, and 500 gives 1 + 1 = 2.
test.each([
  ['a small one stays before a large one until its middle', 59, 0, 0],
  ['and passes it there', 61, 0, 1],
  ['from elsewhere it goes before the first', 5, undefined, 0],
  ['or behind the last', 500, undefined, 2],
])('%s', (_, y, slot, index) => {
  const boxes = [0, 1].map(index => ({ index, left: 0, right: 50, top: index * 20, bottom: index ? 100 : 20 }))
  expect(indexAt({ x: 10, y }, { boxes, slot, direction: 'vertical' })).toBe(index)
})

// The window is 800 high. In the second row y is 180 below the area, giving 180 / 2 = 90, and x is
// 80 inside the side strip, giving 40. In the third the area ends below the window, so the
// window's lower band counts: 1.5 * (770 - 750) / 2 = 15.
test.each([
  [{ x: 400, y: 300 }, 600, { x: 0, y: 0 }],
  [{ x: 780, y: 780 }, 600, { x: 40, y: 90 }],
  [{ x: 60, y: 770 }, 900, { x: -20, y: 15 }],
  [{ x: 400, y: 80 }, 600, { x: 0, y: -10 }],
])('at %o an area that ends at %i scrolls by %o', (point, bottom, speed) => {
  expect(speedAt(point, { left: 0, right: 800, top: 100, bottom }, 800)).toEqual(speed)
})
