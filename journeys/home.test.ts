/**
 * Finding, making, naming, moving and archiving lists and folders from the home screen: by mouse, by keys alone, and by
 * finger.
 */
import axe from 'axe-core'
import type { Locator, Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import type { SampleName } from '../server/accounts/samples'
import { openApp, restOn } from './testing'

type HomeInput = 'mouse' | 'keys' | 'finger'
/**
 * The read is repeated until the matcher holds or the time runs out, so it suits whatever the
 * screen or server reaches with a delay. It has to be awaited, or the check is lost.
 */
const soon = <T>(read: () => Promise<T>) => expect.poll(read)

/** Mara's folders, each with its lists. */
async function openHome(
  given: Record<string, readonly string[]> = { Clients: ['Bakery', 'Museum', 'Zoo'], Studio: ['Invoices'] },
) {
  const app = await openApp()
  const ask = app.signIn()
  // Folders and lists share this one map, so a name may occur only once among all that is given; a
  // later one would replace the earlier id.
  const ids: Record<string, number> = {}
  // Each request is awaited before the next, which fixes the order of creation. The tests compare
  // the order of lists, so sending them in parallel would make them unsteady.
  for (const [name, lists] of Object.entries(given)) {
    const workspaceAllId = (await ask('POST workspaces', { name })).id
    ids[name] = workspaceAllId
    for (const name of lists)
      ids[name] = (
        await ask('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'taskList' }, { workspaceAllId })
      ).id
  }
  const errors: string[] = []
  // The way of input also picks the surroundings: finger gets the phone, keys get the dark
  // colours, the others the light ones. Errors of each page opened here land in the same array,
  // which tests compare with an empty one at their end.
  const visit = (way: HomeInput = 'mouse', name: SampleName = 'mara') =>
    app.visitAs(name, '/home', way === 'finger' ? 'phone' : {}, async page => {
      await page.emulateMedia({ reducedMotion: 'reduce', colorScheme: way === 'keys' ? 'dark' : 'light' })
      page.on('pageerror', ({ message }) => errors.push(message))
      // Undo is offered for eight seconds. A busy machine needs longer to get there.
      await page.addInitScript(() => {
        // The real timer is kept before it is replaced, or the wrapper would call itself. Only a
        // wait of exactly 8000 becomes 60,000; one of 5000, say, passes unchanged.
        const { setTimeout: after } = window
        const patiently = (run: () => void, wait?: number, ...given: []) =>
          after(run, wait === 8000 ? 60_000 : wait, ...given)
        Object.assign(window, { setTimeout: patiently })
      })
    })
  /** What the server holds: "Studio/Clients: Bakery, Museum". */
  async function stored(): Promise<string[]> {
    const all = await ask('GET users/me/workspacesWithLists')
    // Gives an array of one prefix or none, which the template turns into text: ['Studio/']
    // becomes "Studio/", and [] becomes nothing. Only the direct parent is named. Lists keep the
    // order in which the server gives them, while the finished lines are sorted, so the order of
    // folders is not tested here.
    const parentOf = (id: number | null) => all.flatMap(each => (each.id === id ? `${each.name}/` : []))
    return all
      .map(
        ({ name, parentWorkspaceId, lists = [] }) =>
          `${parentOf(parentWorkspaceId)}${name}: ${lists.map(({ name }) => name).join(', ')}`,
      )
      .sort()
  }
  // Knows only the names given at the start. A list made or renamed later is not found under its
  // new name, and the cast hides the undefined that comes back.
  return { app, ask, idOf: (name: string) => ids[name] as number, errors, visit, stored }
}

/** In milliseconds. Of two taps closer than that, browsers make one double tap, and the second presses nothing. */
const betweenTaps = 350

/**
 * Binds the helpers to one page and one way of input, so that a test reads the same for mouse,
 * keys and finger. The locators are looked up anew at each use and therefore stay valid after
 * navigation.
 */
function screenOf(page: Page, way: HomeInput = 'mouse') {
  const main = page.getByRole('main')
  const front = page.locator('[role=dialog], [role=alertdialog]').last()

  let lastTap = 0
  async function tap(control: Locator): Promise<void> {
    // Waits only for what is left of the gap: after a tap at 1000, a call at 1100 waits 1000 + 350
    // - 1100 = 250 ms, and one at 1400 not at all.
    await page.waitForTimeout(Math.max(0, lastTap + betweenTaps - Date.now()))
    await control.tap()
    lastTap = Date.now()
  }

  /** By keys only Tab and the arrows lead to it. */
  async function press(control: Locator): Promise<void> {
    if (way === 'mouse') return control.click()
    if (way === 'finger') return tap(control)
    // Inside a menu or a toolbar the arrows move between the controls; anywhere else this is null
    // and Tab does all the walking.
    const key = await control.evaluate(element =>
      element.closest('[role=menu]') ? 'ArrowDown' : element.closest('[role=toolbar]') && 'ArrowRight',
    )
    // Focus is checked before each key, so a control that already has it gets no step. The limit
    // turns a control that the keyboard cannot reach into a failure instead of an endless loop.
    for (let step = 0; !(await control.evaluate(element => element === document.activeElement)); step++) {
      if (step > 80) throw new Error(`No key leads to ${control}`)
      // The arrow helps only once the focus is within the group. Until then Tab has to lead into
      // it, so this is asked again at every step.
      const isInGroup =
        key &&
        (await control.evaluate(element =>
          element.closest('[role=menu], [role=toolbar]')?.contains(document.activeElement),
        ))
      await page.keyboard.press(isInGroup ? key : 'Tab')
    }
    await page.keyboard.press('Enter')
  }
  const section = (name: string) => main.locator('section', { has: page.getByRole('heading', { name }) })
  // The name matches as a part and in any case, so 'Museum' also finds "Museum 0 tasks". A list
  // may be linked more than once, as under "Recently opened" and in its folder; the last link in
  // the page is taken.
  const link = (name: string) => main.getByRole('link', { name }).last()

  return {
    main,
    front,
    press,
    section,
    link,
    namesIn: (name: string) => section(name).locator('.tavrik-place-card__name > :first-child').allTextContents(),
    // The name must match exactly, which keeps 'Delete' apart from 'Delete Zoo'. Of several
    // matches the last is pressed, which is the one in the dialog that comes last in the page.
    answer: (name: string) =>
      press(page.locator('[role=dialog], [role=alertdialog]').getByRole('button', { name, exact: true }).last()),
    // The locator is resolved again while waiting, so with stacked dialogs this ends when none is
    // left, and at once if none was open. Menus do not count.
    allClosed: () => front.waitFor({ state: 'detached' }),
    async command(of: string, name: string): Promise<void> {
      // Must come before the check below: isVisible answers at once without waiting, and on a page
      // still loading it would wrongly report that there is no button.
      await link(of).waitFor()
      const more = main.getByRole('button', { name: `More about ${of}` }).last()
      // On phones only folders that are open have a button.
      if (way === 'finger' && !(await more.isVisible())) {
        await restOn(link(of))
        // The long touch bypasses tap, so its time is noted here to keep the gap before the menu
        // item is tapped.
        lastTap = Date.now()
      } else await press(more)
      await press(page.getByRole('menuitem', { name, exact: true }))
    },
    /** Into the field that has the focus, and Enter. */
    async enterName(name: string): Promise<void> {
      // Keystrokes go to whatever has the focus. Typed before the field has it, the first letters
      // would be lost or land elsewhere.
      await page.locator('.ui-form input:focus').waitFor()
      await page.keyboard.type(name)
      await page.keyboard.press('Enter')
    },
    async pickFolder(name: string): Promise<void> {
      const option = front.getByRole('option', { name })
      await option.waitFor()
      // By keys the folder is not walked to but typed by name and taken with Enter. The wait above
      // makes sure that the options are there first.
      if (way !== 'keys') return press(option)
      await page.keyboard.type(name)
      await page.keyboard.press('Enter')
    },
    async undo(): Promise<void> {
      const button = page.locator('.ui-toast').getByRole('button', { name: 'Undo' }).last()
      await button.waitFor()
      // By keys the way to the toast begins with F6; press then goes on with Tab from wherever the
      // focus stands.
      if (way === 'keys') await page.keyboard.press('F6')
      await press(button)
    },
    async expectAccessible(): Promise<void> {
      // Injected on every call, since a page load in between would have removed it.
      await page.evaluate(axe.source)
      // Colours measured halfway through a fade would give false contrast errors, so running
      // animations are awaited. Endless ones are skipped, as they never finish, and allSettled
      // tolerates those that are cancelled, whose promise rejects.
      await page.evaluate(() =>
        Promise.allSettled(
          document
            .getAnimations()
            .flatMap(each => (Number.isFinite(each.effect?.getComputedTiming().endTime) ? each.finished : [])),
        ),
      )
      const { violations } = await page.evaluate(() =>
        (window as unknown as { axe: typeof axe }).axe.run('main, [role=dialog], [role=alertdialog]'),
      )
      // Findings of lesser impact are let through. The rest become short lines of rule and markup,
      // so that a failed comparison with [] shows what is wrong and where.
      const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')
      expect(serious.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`))).toEqual([])
    },
  }
}

// One long journey, run once for each way of input. Every step starts from the names and the order
// that the previous ones left, so a step moved or removed changes the expectations after it.
test.each<HomeInput>(['mouse', 'keys', 'finger'])(
  'by %s, lists and folders are made, named, moved, nested and archived',
  async way => {
    const { ask, idOf, errors, visit, stored } = await openHome()
    const page = await visit(way)
    const {
      main,
      front,
      press,
      link,
      namesIn,
      answer,
      allClosed,
      command,
      enterName,
      pickFolder,
      undo,
      expectAccessible,
    } = screenOf(page, way)
    await link('Bakery').waitFor()
    await expectAccessible()

    await press(main.getByRole('button', { name: 'Create in Studio' }))
    await front.getByRole('button', { name: 'Task list' }).waitFor()
    await expectAccessible()
    await press(front.getByRole('button', { name: 'Task list' }))
    // A name of blanks alone is refused and the dialog stays, which lets the next name go into the
    // same field. The trailing blank of 'Hiring ' is dropped too, as the stored names below show.
    await enterName('  ')
    await front.getByText('A name is missing').waitFor()
    await expectAccessible()
    await enterName('Hiring ')
    await page.getByRole('heading', { level: 1, name: 'Hiring' }).waitFor()
    await allClosed()
    await page.goBack()
    await soon(() => namesIn('Recently opened')).toEqual(['Hiring'])
    // A list that one made oneself does not count as new.
    await soon(() => main.getByText('New', { exact: true }).count()).toBe(0)

    await command('Bakery', 'Rename')
    await enterName('Café')
    await allClosed()
    // After the dialog closes, the focus has to be back on the button it was opened from, which
    // now carries the new name. Otherwise someone using keys would start over from the top.
    if (way === 'keys') await soon(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('More about Café')
    await command('Café', 'Move down')
    await soon(() => namesIn('Clients')).toEqual(['Museum', 'Café', 'Zoo'])
    await allClosed()

    await command('Zoo', 'Icon and settings')
    // On a phone each page of the settings takes the place of their table of contents.
    if (way === 'finger') await answer('General')
    await press(front.getByRole('button', { name: 'Nature' }))
    await expectAccessible()
    if (way === 'finger') await answer('Back')
    await answer('Close')
    await allClosed()
    await soon(() => ask('GET lists/:listAllId', { listAllId: idOf('Zoo') })).toMatchObject({
      iconClassNames: 'fa fa-tree',
    })

    await command('Zoo', 'Move to folder')
    await pickFolder('Studio')
    await answer('Move')
    // Zoo goes to the end of its new folder, behind Hiring. This reads the server, whereas namesIn
    // reads what the screen shows.
    await soon(stored).toEqual(['Clients: Museum, Café', 'Studio: Invoices, Hiring, Zoo'])
    await allClosed()

    await command('Museum', 'Archive')
    await answer('Archive')
    await soon(() => namesIn('Clients')).toEqual(['Café'])
    await undo()
    await soon(() => namesIn('Clients')).toEqual(['Museum', 'Café'])

    await command('Clients', 'Move to folder')
    await pickFolder('Studio')
    await answer('Move')
    await soon(() => namesIn('Studio')).toEqual(['Invoices', 'Hiring', 'Zoo', 'Clients'])
    await allClosed()

    // A folder that is archived while it is open leads home, and comes back with all that lay in it.
    await press(link('Clients'))
    await main.getByRole('link', { name: 'Museum 0 tasks' }).waitFor()
    await expectAccessible()
    await press(main.getByRole('button', { name: 'More', exact: true }))
    await press(page.getByRole('menuitem', { name: 'Archive', exact: true }))
    await answer('Archive')
    await soon(() => namesIn('Studio')).toEqual(['Invoices', 'Hiring', 'Zoo'])
    await undo()
    // The nested folder comes first because "/" sorts before ":". Museum and Café are both back,
    // in their former order.
    await soon(stored).toEqual(['Studio/Clients: Museum, Café', 'Studio: Invoices, Hiring, Zoo'])

    await press(main.getByRole('button', { name: 'Create in Studio' }))
    await press(front.getByRole('button', { name: 'Subfolder' }))
    await enterName('Taxes')
    await main.getByText('No lists yet').waitFor()
    await allClosed()
    await press(main.getByRole('button', { name: 'More', exact: true }))
    await press(page.getByRole('menuitem', { name: 'Rename' }))
    await enterName('Office')
    await page.getByRole('heading', { level: 1, name: 'Office' }).waitFor()
    // A folder without lists ends in a colon and a blank, as joining nothing gives an empty text.
    // The whole line has to match, not a part of it.
    await soon(stored).toContain('Studio/Office: ')
    expect(errors).toEqual([])
  },
)

test('cards are dragged: in their folder at once, into another after a question', async () => {
  const { errors, visit, stored } = await openHome()
  const page = await visit()
  const { link, namesIn, answer, allClosed } = screenOf(page)
  // Leaves the button pressed, so the caller decides how the drag ends. The target is measured
  // after the hover, which may scroll, and before the press, since cards can shift from then on.
  // The move is split into ten steps, so that the page sees a drag rather than one jump.
  async function hold(name: string, over: string): Promise<void> {
    await link(name).hover()
    const { x, y } = (await link(over).boundingBox()) as { x: number; y: number }
    await page.mouse.down()
    await page.mouse.move(x + 30, y + 25, { steps: 10 })
  }
  const landed = () => page.locator('.tavrik-ui-drag-mirror').waitFor({ state: 'detached' })

  await hold('Zoo', 'Bakery')
  // The cards make room while Zoo is still held; the server is compared only after the release.
  await soon(() => namesIn('Clients')).toEqual(['Zoo', 'Bakery', 'Museum'])
  await page.mouse.up()
  await soon(stored).toEqual(['Clients: Zoo, Bakery, Museum', 'Studio: Invoices'])

  // The same drag with three endings. The first two must leave Studio as it was, which is also
  // what lets the next round find Zoo in its old place; only the last one really moves it.
  for (const [end, expected] of [
    ['Escape', ['Invoices']],
    ['Cancel', ['Invoices']],
    ['Move', ['Zoo', 'Invoices']],
  ] as const) {
    await landed()
    await hold('Zoo', 'Invoices')
    await soon(() => namesIn('Studio')).toContain('Zoo')
    // Escape ends the drag while the button is still down, so the release that follows raises no
    // question and there is nothing to answer.
    if (end === 'Escape') await page.keyboard.press(end)
    await page.mouse.up()
    if (end !== 'Escape') await answer(end).then(allClosed)
    await soon(() => namesIn('Studio')).toEqual(expected)
  }
  await landed()

  await link('Bakery').focus()
  // The same by keys: Space picks the card up, the arrow moves it one place and Space drops it.
  // Clients goes from Bakery, Museum to Museum, Bakery.
  for (const key of ['Space', 'ArrowRight', 'Space']) await page.keyboard.press(key)
  await soon(stored).toEqual(['Clients: Museum, Bakery', 'Studio: Zoo, Invoices'])
  // Still being at home shows that no release of the mouse and no key was taken for a press on the
  // link.
  expect([new URL(page.url()).pathname, errors]).toEqual(['/home', []])
})

test('among 300 lists one is found by its name, and what others add is marked until it is opened', async () => {
  const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)
  // 50 folders of 6 lists make 300. Counting starts at 0, so the last list is "Plan 49.5".
  const { ask, idOf, visit } = await openHome(
    Object.fromEntries(numbers(50).map(at => [`Team ${at}`, numbers(6).map(each => `Plan ${at}.${each}`)])),
  )
  const page = await visit()
  const { main, link } = screenOf(page)
  const cards = main.locator('.tavrik-list-badge')
  await soon(() => cards.count()).toBe(300)
  expect(await main.getByText('New', { exact: true }).count()).toBe(0)

  // The way back leads to where one had scrolled.
  await link('Plan 30.2').click()
  await page.getByRole('heading', { level: 1, name: 'Plan 30.2' }).waitFor()
  await page.goBack()
  // Gives false while the card lies below the window, and otherwise how far the list is scrolled.
  // Only a number above 0 passes, so both the place of the card and the scrolling must be right.
  await soon(() =>
    link('Plan 30.2').evaluate(
      card => card.getBoundingClientRect().top < innerHeight && card.closest('.ui-scroll')?.scrollTop,
    ),
  ).toBeGreaterThan(0)

  await main.getByRole('searchbox').fill('plan 49.5 x')
  await main.getByRole('button', { name: 'Clear search' }).click()
  await main.getByRole('searchbox').fill('PLAN 49.5')
  await soon(() => cards.count()).toBe(1)

  // Made through the API and not on this page, so the open page has to learn of it by itself. The
  // search still holds "PLAN 49.5", which the new name matches as well.
  await ask('POST workspaces/:workspaceAllId/lists', { name: 'Plan 49.5b' }, { workspaceAllId: idOf('Team 49') })
  await link('Plan 49.5b New').click()
  await page.getByRole('heading', { level: 1, name: 'Plan 49.5b' }).waitFor()
  await page.goBack()
  await soon(() => main.getByRole('link', { name: 'Plan 49.5b' }).count()).toBe(2)
  await soon(() => main.getByText('New', { exact: true }).count()).toBe(0)
})

test('a newcomer is led to his first list, and a failure loses nothing that he typed', async () => {
  const { app, errors, visit, stored } = await openHome({})
  const page = await visit()
  const { main, front, answer, enterName, expectAccessible } = screenOf(page)
  await main.getByText('Begin with a folder').waitFor()
  await expectAccessible()
  await main.getByRole('button', { name: 'Create folder' }).click()
  // Has to be set before the name is entered, as Enter already sends the request. Pressing Create
  // afterwards without typing again proves that "Garden" was kept.
  app.faults.refuseNext('POST workspaces', 'FORBIDDEN')
  await enterName('Garden')
  await front.getByText('This was not created').waitFor()
  await answer('Create')

  await main.getByText('No lists yet').waitFor()
  await main.getByRole('button', { name: 'Create', exact: true }).click()
  await front.getByRole('button', { name: 'Database' }).click()
  // This name is given up together with the first choice. The stored result, "Garden: Pond", shows
  // that nothing of it remains.
  await front.getByRole('textbox').fill('Not this')
  await answer('Back')
  await front.getByRole('button', { name: 'Project' }).click()
  await enterName('Pond')
  // Whoever types on writes the first entry.
  await page.keyboard.type('Frog')
  await page.getByRole('heading', { level: 1, name: 'Pond' }).waitFor()
  await soon(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('Frog')
  await soon(stored).toEqual(['Garden: Pond'])
  expect(errors).toEqual([])
})

test('a colleague finds what is shared with him, and is offered only what he may do', async () => {
  const { app, ask, idOf, visit } = await openHome()
  // Signs in separately as the colleague just to learn her id, which the grant below needs. She
  // only reads: the menu further down must hold exactly the listed items in that order, so an
  // added command such as Rename would fail the test.
  const { uuid: userUUID } = await app.signIn(app.signInSample('amira'))('GET auth/currentuser')
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID, roleId: 'readOnlyWorkspaceUser' },
    { workspaceAllId: idOf('Clients') },
  )
  const page = await visit('mouse', 'amira')
  const { main, link, namesIn } = screenOf(page)
  // She has nothing of her own yet, so home shows the only place that holds something.
  await soon(() => namesIn('Clients')).toEqual(['Bakery', 'Museum', 'Zoo'])
  expect(await main.getByRole('button', { name: 'Create in' }).count()).toBe(0)
  await link('Zoo').click({ button: 'right' })
  await soon(() => page.getByRole('menuitem').allTextContents()).toEqual([
    'Members',
    // Into a folder of her own.
    'Duplicate',
    'Activities',
    'Mute notifications',
    'Open in new tab',
    'Send as e-mail',
    'Print',
    'Export',
  ])
})

test('offline names change and the rest waits; the archive restores and deletes', async () => {
  const { app, ask, idOf, errors, visit, stored } = await openHome()
  // Deleting a list this way puts it into the archive, where it can be restored or deleted for
  // good; both are tried below.
  for (const name of ['Museum', 'Zoo']) await ask('DELETE lists/:listAllId', { listAllId: idOf(name) })
  const page = await visit()
  const { main, front, link, answer, allClosed, command, enterName, expectAccessible } = screenOf(page)
  await main.getByRole('button', { name: 'Archive' }).click()
  await front.getByText('Museum').waitFor()
  await expectAccessible()
  await answer('Restore Museum')
  // Asks for confirmation first, hence the second answer, whose button is named just "Delete".
  await answer('Delete Zoo')
  await answer('Delete')
  await front.getByText('Nothing to restore').waitFor()
  await answer('Close').then(allClosed)
  await command('Bakery', 'Duplicate')
  await answer('Duplicate')
  await link('Copy of Bakery').waitFor()

  await command('Invoices', 'Rename')
  await page.locator('.ui-form input:focus').waitFor()
  // The connection is cut only when the rename dialog is open and has the focus, so the name is
  // entered offline while all that came before was loaded online.
  app.faults.cut(true)
  await enterName('Bills')
  await link('Bills').waitFor()
  await main.getByRole('button', { name: 'More about Bills' }).click()
  await soon(() => page.getByRole('menuitem', { name: 'Archive', exact: true }).isDisabled()).toBe(true)
  // A menu that still leaves while the next one opens would take its press.
  await page.keyboard.press('Escape').then(allClosed)
  app.faults.cut(false)
  await page.evaluate(() => tavrik.checkConnection())
  // Museum was restored, Zoo is gone for good, and the rename made offline has reached the server.
  // The copy of Studio below relies on that last point, as it must contain Bills.
  await soon(stored).toEqual(['Clients: Bakery, Museum, Copy of Bakery', 'Studio: Bills'])
  await command('Studio', 'Duplicate')
  await answer('Duplicate')
  await page.waitForURL(/\/w\//)
  await soon(stored).toContain('Copy of Studio: Bills')
  expect(errors).toEqual([])
})

test('a folder keeps files, says when they did not load, and makes a dashboard of former widgets', async () => {
  const { app, ask, idOf, errors, visit } = await openHome()
  const studio = { workspaceAllId: idOf('Studio') }
  const widgets = [{ type: 'note' }]
  // The second setting is there to show that making the dashboard removes the widgets alone and
  // leaves other settings untouched.
  await ask('PUT workspaces/:workspaceAllId', { settings: { projectsWidgets: widgets, kept: true } }, studio)
  const page = await visit()
  const { main, link, namesIn, answer, command } = screenOf(page)
  await link('Studio').click()
  await main.getByText('Files of this folder').waitFor()
  // Two more than the 25 that are shown at first, so that one file can be deleted and there is
  // still something left to load.
  const files = Array.from({ length: 27 }, (_, index) => ({
    name: `Note ${index}.txt`,
    mimeType: 'text/plain',
    buffer: Buffer.from('A line'),
  }))
  await main.locator('[type=file]').setInputFiles(files)
  await main.getByRole('button', { name: 'Files 27' }).waitFor()

  await page.reload()
  await soon(() => namesIn('Files')).toHaveLength(25)
  const [first = ''] = await namesIn('Files')
  await command(first, 'Delete')
  await answer('Delete')
  await main.getByRole('button', { name: 'Files 26' }).waitFor()
  app.faults.refuseNext('POST users/me/files', 'FORBIDDEN')
  await main.getByRole('button', { name: 'Show more files' }).click()
  await main.getByRole('button', { name: 'Try again' }).click()
  // Distinct names are counted: a file shown twice after the failed attempt could not make up for
  // a missing one. 27 less the deleted one gives 26.
  await soon(async () => new Set(await namesIn('Files')).size).toBe(26)

  await main.getByRole('button', { name: 'Make dashboard' }).click()
  await soon(async () => (await ask('GET workspaces/:workspaceAllId', studio)).settings).toEqual({
    projectsWidgets: null,
    kept: true,
  })
  const made = (await ask('GET users/me/workspacesWithLists')).find(({ name }) => name === 'Studio - Dashboard')
  // The array must have exactly one view. It carries the former widgets and is limited to the
  // folder they came from.
  expect(await ask('GET workspaces/:workspaceAllId/views', { workspaceAllId: made?.id as number })).toMatchObject([
    { settings: { widgets, sourceFilter: { mode: 'allowList', workspaceIds: [idOf('Studio')] } } },
  ])
  expect(errors).toEqual([])
})

test('a home screen that could not be loaded says so, and tries again', async () => {
  const { app, visit } = await openHome()
  // The store asks more than once by itself.
  const refusing = setInterval(() => app.faults.refuseNext('GET users/me/workspacesWithLists', 'UNKNOWN_ERROR'), 1)
  // Stops the timer even if the test fails before the line that clears it; clearing it twice does
  // no harm.
  onTestFinished(() => clearInterval(refusing))
  const { main, link } = screenOf(await visit())
  await main.getByText('This could not be loaded').waitFor()
  clearInterval(refusing)
  await app.signIn()('GET users/me/workspacesWithLists')
  // After a while it tries by itself, and the button goes.
  await main.getByRole('button', { name: 'Try again' }).evaluateAll(([button]) => (button as HTMLElement)?.click())
  await link('Bakery').waitFor()
})
