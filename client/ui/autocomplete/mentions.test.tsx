/*
 * Checks which text counts as a mention, and what the menu and a dropped picture then write into
 * an editable field. `mentionAt` is called directly; the other tests go through `start`, which
 * draws a field and a draggable picture over a store of fixed answers and puts the focus in the
 * field, so that the people load. After that the tests type or drag in the real page and poll,
 * since loading and drawing take their time.
 */
import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, directive, ObservableValue, setTexts } from '#client/core'
import { people, texts } from '../../catalogue/testing'
import { hand } from '../../core/pointer/testing'
import { drawn, pageServices, show } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { userDnd } from '../drag/user-dnd'
import { userDndSource } from '../drag/user-dnd-source'
import { mentionAt, mentions } from './mentions'

const [mara, , priya] = people
const jonas = { ...people[1], imageLink: 'face', isImagePreferred: true }

/** Priya is in the folder alone. */
const findRemarks = async () => new Map([[3, 'Can’t see this']])

/**
 * `arrival` holds back the members of the list until it resolves, and `maySeeWorkspace` decides
 * whether the people of the workspace are asked for at all.
 */
async function start(maySeeWorkspace = true, arrival: Promise<unknown> = Promise.resolve(), members = [mara, jonas]) {
  setTexts(texts)
  const store = {
    user: () => ({ load: async () => priya }),
    listUsers: () => ({ load: () => arrival.then(() => members) }),
    // Jonas is in the list as well, so the two answers overlap and he must be offered once. Priya
    // comes from here alone.
    workspaceUsers: () => ({ load: async () => [jonas, priya] }),
    currentUser: () => ({ hasPermissions: async () => maySeeWorkspace }),
    isOnline$: ObservableValue(true),
    onConnectionChanged: () => () => {},
  }
  const scope = applicationScope(withDialogs(pageServices()).provide('TavrikStore', store as never))
  const page = show(
    <div ref={directive(userDnd(scope))}>
      <p {...userDndSource(3)}>Priya</p>
      <div
        contentEditable="plaintext-only"
        ref={directive(mentions(scope, { list: { id: 1, workspaceId: 2 }, findRemarks }))}
      />
    </div>,
    scope,
  )
  const field = page.querySelector('[contenteditable]') as HTMLElement
  field.focus()
  await drawn()
  return { field, picture: page.querySelector('p') as Element }
}
const offered = () =>
  [...document.querySelectorAll('[role=option]')].map(({ textContent }) => textContent?.split('@')[1])

// In the last case the query begins at 5 and would run to the end of the text. As an East Asian
// letter follows the caret at 7, it is cut there and "ma" is left.
test.each([
  ['@', 1, ''],
  ['a\n@bc d', 4, 'bc'],
  ['mara@example', 8, undefined],
  ['@mara and', 7, undefined],
  ['よろしく＠ma確認して', 7, 'ma'],
])('in "%s" at %i the mention is %s', (written, caret, query) => expect(mentionAt(written, caret)?.query).toBe(query))

test.each([
  [true, ['all', 'mara', 'jonas', 'priya · Can’t see this']],
  [false, ['all', 'mara', 'jonas']],
])(
  'everybody is offered once (may see the workspace: %s), and the choice takes the place of what was typed',
  async (maySee, names) => {
    const { field } = await start(maySee)
    await userEvent.keyboard('Hi @')
    await expect.poll(offered).toEqual(names)
    await userEvent.keyboard('WEB')
    await expect.poll(offered).toEqual(['jonas'])
    expect(document.querySelector('[role=option] img')?.getAttribute('src')).toContain('face')
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => field.textContent).toBe('Hi @jonas ')
    // One space came with the name.
    await userEvent.keyboard(' and  you')
    // Browsers may write a no-break space where several spaces meet, so these are evened out
    // before comparing.
    expect(field.textContent?.replaceAll('\u00a0', ' ')).toBe('Hi @jonas and  you')
  },
)

test.each([
  ['ver', ['vera']],
  ['ev', ['eve', 'all']],
  ['all', ['all', 'halla']],
])('Enter behind "@%s" calls one person, and everybody only by their whole name', async (typed, names) => {
  // Each copy of Mara needs an id of its own, or they would be merged into one person.
  await start(
    false,
    Promise.resolve(),
    ['vera', 'eve', 'halla'].map((username, index) => ({ ...mara, id: index + 10, username, fullname: username })),
  )
  await userEvent.keyboard(`@${typed}`)
  await expect.poll(offered).toEqual(names)
})

test('who types faster than the people load is offered them as they come', async () => {
  let arrive = () => {}
  await start(
    false,
    new Promise<void>(resolve => {
      arrive = resolve
    }),
  )
  await userEvent.keyboard('Hi @web')
  // Gives a menu the time to appear, so that the empty result means something. No key follows: the
  // arriving people must refresh the menu by themselves.
  await drawn()
  expect(offered()).toEqual([])
  arrive()
  await expect.poll(offered).toEqual(['jonas'])
})

test('a picture that is dropped on the text mentions its person, unless Escape came first', async () => {
  const { field, picture } = await start()
  await userEvent.keyboard('Hi')
  const mouse = hand('mouse')
  for (const isCancelled of [true, false]) {
    await mouse.down(picture)
    await mouse.move(field)
    await expect.poll(() => field.hasAttribute('tavrik-user-dnd-over')).toBe(true)
    if (isCancelled) await userEvent.keyboard('{Escape}')
    await mouse.up()
  }
  // Two drops, one mention: the cancelled one left nothing. The space before the @ is added
  // because "Hi" ends without one.
  await expect.poll(() => field.textContent).toBe('Hi @priya ')
})
