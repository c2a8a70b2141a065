/** Two people on one mind map, the current kind and the former one. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openApp } from './testing'

const wide = { viewport: { width: 1600, height: 1000 } }

const mapOf = (page: Page) => {
  const node = (title: string) => page.locator('[node-id]').filter({ has: page.getByText(title, { exact: true }) })
  const card = (title: string) => node(title).getByText(title, { exact: true })
  return {
    node,
    /** From the parent's corner, as the map keeps it: where it is scrolled to makes no difference. */
    async placeOf(title: string, from: string) {
      const other = await node(from).elementHandle()
      // Both at once: when the bar of chats comes, the map moves up.
      return node(title).evaluate((element, other) => {
        const [box, origin] = [element.getBoundingClientRect(), (other as Element).getBoundingClientRect()]
        return { x: Math.round(box.x - origin.x), y: Math.round(box.y - origin.y) }
      }, other)
    },
    async drag(title: string, x: number, y: number) {
      // Until the map stands still.
      await card(title).hover()
      const box = await card(title).boundingBox()
      const left = (box?.x ?? 0) + 10
      const top = (box?.y ?? 0) + 5
      await page.mouse.move(left, top)
      await page.mouse.down()
      await page.mouse.move(left + x, top + y, { steps: 5 })
      await page.mouse.up()
    },
    async grow(title: string, child: string) {
      await node(title).hover()
      await node(title)
        .getByRole('button', { name: `Add below ${title}` })
        .click()
      await page.keyboard.type(child)
      await page.keyboard.press('Enter')
      // The next one is beside it. Without a title it goes again, and leads back.
      const selected = node(child).locator('[aria-current=true]')
      await node(child).waitFor()
      await selected.waitFor({ state: 'detached' })
      await page.keyboard.press('Enter')
      await selected.waitFor()
    },
    /** A map opens as a whole: here every pixel of the screen is to be one of the map. */
    async showFullSize() {
      await page.locator('[node-id]').first().waitFor()
      await page.getByRole('button', { name: /back to full size/ }).click()
    },
    isSaved: () => expect.poll(() => page.evaluate(() => tavrik.isQueueEmpty())).toBe(true),
  }
}

async function open(list: string) {
  // Only a server that keeps its data has the sample.
  const data = await mkdtemp(join(tmpdir(), 'tavrik-mind-maps-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const workspaces = await app.signIn()('GET users/me/workspacesWithLists')
  const found = workspaces.flatMap(({ lists = [] }) => lists).find(({ name }) => name === list)
  if (!found) throw new Error('The sample has changed')
  const enter = async (name: 'mara' | 'jonas') => {
    const page = await app.visitAs(name, `/c/${found.shortId}`, wide)
    await page.getByRole('region', { name: /map/i }).waitFor()
    return page
  }
  const mara = await enter('mara')
  const jonas = await enter('jonas')
  /** A former map is stored as one drawing. */
  const drawingOf = (page: Page) =>
    page.evaluate(async listId => {
      const fields = await tavrik.elements({ listId }).load()
      return fields.map(({ elementData }) => elementData?.mindmapData ?? null)
    }, found.id as number)
  return { mara, jonas, here: mapOf(mara), there: mapOf(jonas), drawingOf }
}

test('two people move different branches, and both see both after a reload', { timeout: 300_000 }, async () => {
  const { mara, jonas, here, there } = await open('Autumn campaign')
  await Promise.all([here.showFullSize(), there.showFullSize()])
  await Promise.all([here.drag('Evenings', 30, 60), there.drag('Online', -20, 30)])
  await Promise.all([here.isSaved(), there.isSaved()])
  const read = ({ placeOf }: typeof here) =>
    Promise.all([placeOf('Evenings', 'With neighbours'), placeOf('Online', 'In the shops')])
  const expected = [
    { x: 30, y: 330 },
    { x: -20, y: 290 },
  ]
  for (const [page, map] of [
    [mara, here],
    [jonas, there],
  ] as const) {
    await page.reload()
    await map.node('Evenings').waitFor()
    await map.showFullSize()
    await expect.poll(() => read(map)).toEqual(expected)
  }
})

test('a former map grows for both, keeps the last edit, and moves to the new kind', { timeout: 300_000 }, async () => {
  const { mara, jonas, here, there, drawingOf } = await open('Flavours')
  await Promise.all([here.showFullSize(), there.showFullSize()])
  await here.grow('Sugar', 'Maple')
  // Both see the same before the other one goes on.
  await here.isSaved()
  const drawn = await drawingOf(mara)
  await expect.poll(() => drawingOf(jonas)).toEqual(drawn)
  await there.node('Maple').waitFor()
  await there.drag('Flowers', 0, 40)
  const before = await there.placeOf('Flowers', 'Coffee')
  const names = ['Maple', 'Lime', 'Hazelnut', 'Flowers', 'Coffee']
  // Nobody waits before he leaves.
  await jonas.reload()
  await there.node('Flowers').waitFor()
  await there.showFullSize()
  expect(await there.placeOf('Flowers', 'Coffee')).toEqual(before)
  await expect.poll(() => here.placeOf('Flowers', 'Coffee')).toEqual(before)

  await mara.getByRole('button', { name: 'More for this map' }).click()
  await mara.getByText('Move to the new mind map').click()
  await mara.getByRole('button', { name: 'Move the map' }).click()
  // The list has its box in the middle now, so there is more to see. Until then the former map is there.
  await mara.getByRole('region', { name: /map/i }).getByRole('button', { name: 'New flavour' }).waitFor()
  await here.showFullSize()
  for (let step = 0; step < 4; step++) await mara.getByRole('button', { name: 'Zoom out' }).click()
  for (const name of names) await here.node(name).waitFor()
  const near = (half: number) => expect.toSatisfy((value: number) => Math.abs(value - half) <= 1)
  await expect.poll(() => here.placeOf('Flowers', 'Coffee')).toEqual({ x: near(before.x / 2), y: near(before.y / 2) })
  expect((await here.placeOf('Nuts', 'Coffee')).x).toBeLessThan(0)
})
