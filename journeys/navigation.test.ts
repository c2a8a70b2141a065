/** Finding one's way, and keeping order in the tree: with a mouse, with keys alone, and with a finger. */
import axe from 'axe-core'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import type { SampleName } from '../server/accounts/samples'
import { openApp } from './testing'

const atFirst = 'Clients .Rebrand .Signs Studio .Invoices'

async function openStudio() {
  const app = await openApp()
  const ask = app.signIn()
  const ids: Record<string, number> = {}
  for (const [folder, lists] of Object.entries({ Clients: ['Rebrand', 'Signs'], Studio: ['Invoices'] })) {
    const workspaceAllId = (await ask('POST workspaces', { name: folder })).id
    ids[folder] = workspaceAllId
    for (const name of lists)
      ids[name] = (await ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId })).id
  }
  const errors: string[] = []
  const visit = (device: Parameters<typeof app.visit>[1] = {}, name: SampleName = 'mara') =>
    app.visitAs(name, '/home', device, async page => {
      await page.emulateMedia({ reducedMotion: 'reduce' })
      page.on('pageerror', ({ message }) => errors.push(message))
      page.on('console', message => message.text().startsWith('Error in') && errors.push(message.text()))
    })
  return { app, ask, id: (name: string) => ids[name] as number, errors, visit }
}

/** Behind the name may stand how much is new there. */
const row = (page: Page, name: string) => page.getByRole('treeitem', { name: new RegExp(`^${name}( \\d+ new)?$`) })
const slowly = { timeout: 300_000 }
/** A dot for each level. */
const showsTree = (page: Page, expected: string) =>
  expect
    .poll(() =>
      page
        .getByRole('treeitem')
        .evaluateAll(rows =>
          rows.map(each => '.'.repeat(Number(each.ariaLevel) - 1) + each.ariaLabel?.replace(/ \d+ new$/, '')).join(' '),
        ),
    )
    .toBe(expected)
const showsPlace = (page: Page, expected: string) =>
  expect.poll(async () => (await page.locator('.tavrik-navigation-bar__place').allTextContents()).join()).toBe(expected)
const canDrag = (page: Page) => page.locator('[tavrik-navigation-tree-drag-and-drop]').waitFor()
const hasSettled = (page: Page) => page.locator('[data-drag-slot]').waitFor({ state: 'detached' })
const hasFocus = (element: Locator) =>
  expect.poll(() => element.evaluate(each => each === document.activeElement)).toBe(true)

/** `down`: of the row's height. */
async function pointIn(element: Locator, sideways = 0, down = 0.5) {
  const { y, height } = (await element.boundingBox()) as { y: number; height: number }
  return { x: 110 + sideways, y: y + height * down }
}

async function drag(
  page: Page,
  name: string,
  over: string,
  sideways = 0,
  beforeRelease?: () => Promise<unknown>,
  down = 0.5,
): Promise<void> {
  await canDrag(page)
  // On a busy machine what stands above the tree may come only now, and moves its rows from under the pointer.
  async function moveOver(find: () => ReturnType<typeof pointIn>) {
    let point = await find()
    await expect
      .poll(async () => {
        await page.mouse.move(point.x, point.y, { steps: 3 })
        const last = point.y
        point = await find()
        return point.y === last
      })
      .toBe(true)
    return point
  }
  const start = await moveOver(() => pointIn(row(page, name)))
  await page.mouse.down()
  await page.mouse.move(start.x, start.y + 6)
  // A folder closes while it is held: the rows below it move up.
  await page.locator('[data-drag-slot]:not([aria-expanded=true])').waitFor()
  await moveOver(() => pointIn(row(page, over), sideways, down))
  await beforeRelease?.()
  await page.mouse.up()
  await hasSettled(page)
}

async function findViolations(page: Page, within: string): Promise<string[]> {
  await page.evaluate(axe.source)
  // Those that follow how far something is scrolled never end.
  await page.evaluate(() =>
    Promise.allSettled(
      document.getAnimations().flatMap(({ timeline, finished }) => (timeline === document.timeline ? finished : [])),
    ),
  )
  // The initials that stand in for a picture are no part of a control's name.
  const options: axe.RunOptions = {
    resultTypes: ['violations'],
    rules: { 'label-content-name-mismatch': { enabled: false } },
  }
  const { violations } = await page.evaluate(
    ({ within, options }) => (window as unknown as { axe: typeof axe }).axe.run(within, options),
    { within, options },
  )
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`))
}

test('with a mouse people open, reorder, nest and take back, and every window follows', slowly, async () => {
  const { ask, id, errors, visit } = await openStudio()
  const page = await visit()
  const other = await visit()
  await row(other, 'Rebrand').click()
  await showsPlace(other, 'Clients/Rebrand')
  expect(await row(other, 'Rebrand').getAttribute('aria-current')).toBe('page')

  const opened = page.context().waitForEvent('page')
  await row(page, 'Signs').click({ modifiers: ['Control'] })
  await showsPlace(await opened, 'Clients/Signs')
  await (await opened).close()

  await drag(page, 'Rebrand', 'Invoices', 0, () => page.keyboard.press('Escape'))
  await showsTree(page, atFirst)
  for (const [name, over, down, expected] of [
    ['Rebrand', 'Signs', 0.9, 'Clients .Signs .Rebrand Studio .Invoices'],
    ['Rebrand', 'Signs', 0.1, 'Clients .Rebrand .Signs Studio .Invoices'],
    ['Rebrand', 'Studio', 0.5, 'Clients .Signs Studio .Rebrand .Invoices'],
    ['Clients', 'Studio', 0.9, 'Studio .Rebrand .Invoices Clients .Signs'],
    ['Studio', 'Clients', 0.5, 'Clients .Studio ..Rebrand ..Invoices .Signs'],
  ] as const) {
    await drag(page, name, over, 0, undefined, down)
    for (const each of [page, other]) await showsTree(each, expected)
  }
  expect(new URL(page.url()).pathname).toBe('/home')
  await ask('PUT lists/:listAllId', { name: 'Brand' }, { listAllId: id('Rebrand') })
  await showsPlace(other, 'Clients/Studio/Brand')

  await page
    .locator('.ui-toast', { hasText: '“Studio” moved to “Clients”' })
    .getByRole('button', { name: 'Undo' })
    .click()
  await showsTree(other, 'Studio .Brand .Invoices Clients .Signs')
  await showsPlace(other, 'Studio/Brand')

  await row(page, 'Signs').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open in new tab' }).waitFor()
  await page.keyboard.press('Escape')
  await row(page, 'Studio').locator('.tavrik-navigation-tree__toggle').click()
  await page.reload()
  await showsTree(page, 'Studio Clients .Signs')
  expect(await findViolations(other, '.ui-sidebar, .tavrik-navigation-bar-container')).toEqual([])
  expect(errors).toEqual([])
})

test('with keys alone people walk the tree, move its rows, and put the sidebar away', slowly, async () => {
  const { errors, visit } = await openStudio()
  const page = await visit({ colorScheme: 'dark' })
  const press = async (keys: string) => {
    for (const key of keys.split(' ')) await page.keyboard.press(key)
  }
  await page.getByRole('navigation').getByRole('button', { name: 'Folders' }).focus()
  for (const [keys, focused] of [
    ['Tab', 'Clients'],
    ['ArrowLeft ArrowDown', 'Studio'],
    ['Home ArrowRight ArrowRight', 'Rebrand'],
    ['End ArrowLeft', 'Studio'],
  ] as const) {
    await press(keys)
    await hasFocus(row(page, focused))
  }
  // They are one word only when the second follows soon.
  await Promise.all(['s', 'i'].map(letter => page.keyboard.press(letter)))
  await hasFocus(row(page, 'Signs'))
  await press('Enter')
  await showsPlace(page, 'Clients/Signs')

  await canDrag(page)
  for (const [name, keys, expected] of [
    ['Signs', 'Space ArrowUp Escape', atFirst],
    ['Signs', 'Space ArrowDown ArrowDown Space', 'Clients .Rebrand Studio .Invoices .Signs'],
    ['Studio', 'Space ArrowUp Enter', 'Clients .Studio ..Invoices ..Signs .Rebrand'],
  ] as const) {
    await row(page, name).focus()
    await press(keys)
    await hasSettled(page)
    await showsTree(page, expected)
    await hasFocus(row(page, name))
  }
  await showsPlace(page, 'Clients/Studio/Signs')

  await press('ContextMenu')
  await page.getByRole('menuitem', { name: 'Move out of “Clients”' }).press('Enter')
  await showsTree(page, 'Clients .Rebrand Studio .Invoices .Signs')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await press('ArrowDown')
  await hasFocus(row(page, 'Invoices'))
  expect(await findViolations(page, '.ui-sidebar, .tavrik-navigation-bar-container')).toEqual([])

  await page.getByRole('button', { name: 'Hide sidebar' }).press('Enter')
  await hasFocus(page.getByRole('button', { name: 'Open navigation' }))
  await press('Enter')
  await row(page, 'Rebrand').waitFor()
  expect(await findViolations(page, '.ui-sidebar, [role=dialog]')).toEqual([])
  await row(page, 'Rebrand').press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('heading', { name: 'Rebrand' }).waitFor()
  await page.getByRole('button', { name: 'Open navigation' }).press('Enter')
  await page.getByRole('button', { name: 'Keep sidebar open' }).press('Enter')
  await hasFocus(page.getByRole('button', { name: 'Hide sidebar' }))
  expect(errors).toEqual([])
})

test(
  'every move of a folder is taken back by its keys and done again, also once the server has it',
  slowly,
  async () => {
    const { ask, id, errors, visit } = await openStudio()
    await ask('POST workspaces', { name: 'Bills', parentWorkspaceId: id('Studio') })
    const page = await visit()
    const other = await visit()
    const toasts = page.locator('.ui-toast')
    /** The other window shows what the server has. */
    const bothShow = (expected: string) => Promise.all([page, other].map(each => showsTree(each, expected)))
    async function press(keys: string, expected: string): Promise<void> {
      await page.keyboard.press(keys)
      await bothShow(expected)
    }
    const trees = ['Clients .Rebrand .Signs Studio .Bills .Invoices']
    // The keys also answer where the tree is there before the rest.
    await page.route(/\.js$/, async route => {
      await new Promise(resolve => setTimeout(resolve, 1000))
      await route.continue()
    })
    await page.reload()
    await bothShow(trees[0] as string)
    await page.keyboard.press('Control+z')
    await toasts.getByText('No change is left').waitFor()

    for (const [name, step, expected] of [
      ['Studio', 'Move into “Clients”', 'Clients .Studio ..Bills ..Invoices .Rebrand .Signs'],
      ['Bills', 'Move out of “Studio”', 'Clients .Studio ..Invoices .Bills .Rebrand .Signs'],
      ['Bills', 'Move up', 'Clients .Bills .Studio ..Invoices .Rebrand .Signs'],
      ['Bills', 'Move out of “Clients”', 'Clients .Studio ..Invoices .Rebrand .Signs Bills'],
      ['Bills', 'Move up', 'Bills Clients .Studio ..Invoices .Rebrand .Signs'],
    ] as const) {
      await row(page, name).click({ button: 'right' })
      await page.getByRole('menuitem', { name: step }).click()
      await bothShow(expected)
      await page.getByRole('menu').waitFor({ state: 'detached' })
      trees.push(expected)
    }
    for (const expected of trees.toReversed().slice(1)) await press('Control+z', expected)
    for (const expected of trees.slice(1)) await press('Control+y', expected)
    for (const expected of trees.toReversed().slice(1)) await press('Control+z', expected)
    expect(errors).toEqual([])
  },
)

test('on a phone the tree rises from the footer, and a finger that rests moves a row', slowly, async () => {
  const { errors, visit } = await openStudio()
  const page = await visit('phone')
  const footer = page.getByRole('navigation').getByRole('button', { name: 'Menu' })
  await footer.tap()
  await canDrag(page)
  expect(await findViolations(page, '.tavrik-footer, [role=dialog]')).toEqual([])

  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', {
    type: 'touchStart',
    touchPoints: [await pointIn(row(page, 'Rebrand'))],
  })
  await page.locator('[data-drag-slot]').waitFor()
  for (const over of ['Studio', 'Invoices'])
    await finger.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [await pointIn(row(page, over))] })
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await hasSettled(page)
  await showsTree(page, 'Clients .Signs Studio .Invoices .Rebrand')

  await row(page, 'Rebrand').getByRole('button', { name: 'More' }).tap()
  await page.getByRole('menuitem', { name: 'Move up' }).tap()
  await showsTree(page, 'Clients .Signs Studio .Rebrand .Invoices')

  await row(page, 'Rebrand').tap()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('main').getByRole('link', { name: 'Home' }).tap()
  await footer.waitFor()
  expect(errors).toEqual([])
})

test(
  'a guest of an organization sees where his shared work is, and moves nothing that he may not',
  slowly,
  async () => {
    const { app, ask, id, errors, visit } = await openStudio()
    const { uuid: userUUID } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
    for (const name of ['Clients', 'Studio']) {
      await ask(
        'POST workspaces/:workspaceAllId/accesses',
        { uuid: crypto.randomUUID(), userUUID, roleId: 'workspaceUser' },
        { workspaceAllId: id(name) },
      )
    }
    const page = await visit({}, 'jonas')
    await showsTree(page, atFirst)
    await row(page, 'Rebrand').hover()

    const line = page.locator('.tavrik-navigation-tree-drag-and-drop-row--before-anchor')
    await drag(page, 'Rebrand', 'Invoices', 0, async () => {
      await page.evaluate(() => new Promise(requestAnimationFrame))
      expect(await line.count()).toBe(0)
    })
    await drag(page, 'Studio', 'Clients', 34)
    await showsTree(page, atFirst)
    // The order at the top is his own.
    await drag(page, 'Clients', 'Studio', 0, () => line.waitFor(), 0.9)
    await showsTree(page, 'Studio .Invoices Clients .Rebrand .Signs')
    await showsTree(await visit(), atFirst)

    // Back in his own organization, a list of hers no longer stays open; and the choice outlasts the page.
    await row(page, 'Signs').click()
    await showsPlace(page, 'Clients/Signs')
    await page.getByRole('button', { name: 'change organization' }).click()
    const choice = page.getByRole('dialog')
    await choice.getByRole('button', { name: 'Mara Lindqvist Guest' }).waitFor()
    expect(await findViolations(page, '[role=dialog]')).toEqual([])
    await choice.getByRole('button', { name: 'Owner' }).click()
    await showsPlace(page, 'Home')
    await page.reload()
    await page.getByText('No folders yet').waitFor()
    await page.goBack()
    await showsTree(page, 'Studio .Invoices Clients .Rebrand .Signs')
    expect(errors).toEqual([])
  },
)
