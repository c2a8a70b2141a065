/**
 * Presses what the screens offer to somebody, and notes what the server refuses. What is offered is read from the page:
 * links lead to further screens, and what opens (a menu, a dialog) offers more.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Page } from 'playwright'
import { openSampleAs, type Person } from './people'

export interface Refusal {
  person: Person
  /** The screen, and what was pressed there one after the other. */
  path: string
  request: string
}
export interface Pressing {
  pressed: number
  refusals: Refusal[]
}

interface Way {
  screen: string
  presses: readonly string[]
  /** It may end what others need. */
  isLast?: boolean | undefined
}
interface Offer {
  name: string
  isDanger: boolean
}

/** A menu, the dialog of one of its items, a choice in there, and the question whether it is meant. */
const maxPresses = 4
const settleMs = 40
/** In milliseconds. A busy machine may take its time. */
const longestWait = 150_000
const layers = '.tavrik-ui-dialog:visible'
/** Ways that begin alike on other screens, such as those of the sidebar, are gone once. */
const keyOf = ({ presses }: Way) => presses.join(' › ')

/** Runs in the page: what can be pressed in front, by its name. The first of several with one name is meant. */
function findOffers(wanted: string): Offer[] {
  const layers = [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog')].filter(each => each.offsetParent)
  const front = layers.at(-1) ?? document.body
  const pressable =
    'a[href], button, [role^=menuitem], [role=tab], [role=switch], [role=checkbox], [role=option], input'
  const offers = new Map<string, Offer>()
  for (const previous of document.querySelectorAll('[data-pressed]')) previous.removeAttribute('data-pressed')
  for (const element of front.querySelectorAll<HTMLElement>(pressable)) {
    const { width, height } = element.getBoundingClientRect()
    const isText = element instanceof HTMLInputElement && !['checkbox', 'radio'].includes(element.type)
    const isOff = element.matches(':disabled, [aria-disabled=true], [inert] *') || isText
    const isOutside = element instanceof HTMLAnchorElement && element.origin !== location.origin
    const words = element.getAttribute('aria-label') ?? element.textContent ?? ''
    const name = words.replace(/\s+/g, ' ').trim().slice(0, 60)
    if (!width || !height || isOff || isOutside || !name || offers.has(name)) continue
    offers.set(name, { name, isDanger: /danger/.test(element.className) })
    if (name === wanted) element.setAttribute('data-pressed', '')
  }
  return [...offers.values()]
}

/** Runs in the page: names what has to have one, as people would before they press on. */
function fillIn(): void {
  const layer = [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog')].at(-1)
  for (const field of layer?.querySelectorAll<HTMLInputElement>('form input:not([type]), form input[type=text]') ??
    []) {
    if (field.value || field.readOnly || field.disabled) continue
    field.value = 'Frog'
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }
}

/** The same numbers for the same seed. */
function makeRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32
    return state / 2 ** 32
  }
}

export async function pressAll(
  browser: Browser,
  client: string,
  person: Person,
  {
    seed = 1,
    most = Number.POSITIVE_INFINITY,
    note,
  }: { seed?: number; most?: number; note?: (what: string) => void } = {},
): Promise<Pressing> {
  const server = await openSampleAs(person, client)
  const random = makeRandom(seed)
  const refusals: Refusal[] = []
  const context = await browser.newContext({ locale: 'en', serviceWorkers: 'block', acceptDownloads: false })
  context.setDefaultTimeout(longestWait)
  // Requests of a worker that pages share are not to be seen from here.
  await context.addInitScript(() => {
    localStorage.setItem('tavrik-sdk-thread', 'page')
    globalThis.open = () => null
    globalThis.print = () => {}
  })
  /** Whoever has signed out comes back. */
  async function signIn(): Promise<void> {
    if ((await context.cookies()).some(({ name }) => name === 'access_token')) return
    const token = server.findToken()
    if (!token) return
    await context.addCookies([{ name: 'access_token', value: token, url: server.url }])
  }

  const screens = new Set(server.screens)
  const waiting: Way[] = server.screens.map(screen => ({ screen, presses: [] }))
  let way = waiting[0] as Way
  let asking = 0
  context.on('request', () => asking++)
  context.on('requestfailed', () => asking--)
  context.on('response', async response => {
    asking--
    const request = response.request()
    // What a screen asks for by itself is nothing that was offered.
    if (request.method() === 'GET') return
    if (!response.url().includes('/api/') || ![401, 403, 404].includes(response.status())) return
    const path = `${way.screen}: ${keyOf(way)}`
    const what = `${request.method()} ${new URL(response.url()).pathname.replace('/api/v1/', '').replace(/\d+|[0-9a-f-]{36}/g, '#')}`
    refusals.push({ person, path, request: `${what} ${response.status()}` })
    note?.(`REFUSED ${path} => ${what} ${response.status()}`)
  })
  const page = await context.newPage()
  page.on('dialog', dialog => void dialog.accept().catch(() => {}))
  page.on('filechooser', () => {})

  const known = new Set<string>()
  let pressed = 0
  while (waiting.length && pressed < most) {
    way = takeNext(waiting, way.screen, random)
    await signIn()
    const address = server.url + way.screen
    if (!(await go(page, address, way)) && !(await go(page, address, way, { isAnew: true }))) continue
    if (way.presses.length) pressed++
    note?.(`${way.screen}: ${keyOf(way)}`)
    await settle(() => asking)
    const { pathname } = new URL(page.url())
    const isOpen = (await page.locator(layers).count()) > 0
    if (pathname !== way.screen && !isOpen) {
      if (!screens.has(pathname)) waiting.push({ screen: pathname, presses: [] })
      screens.add(pathname)
      continue
    }
    if (way.presses.length >= maxPresses || (way.presses.length && !isOpen)) continue
    for (const { name, isDanger } of await page.evaluate(findOffers, '')) {
      const next = { screen: way.screen, presses: [...way.presses, name], isLast: isDanger || way.isLast }
      if (known.has(keyOf(next))) continue
      known.add(keyOf(next))
      waiting.push(next)
    }
  }
  await context.close()
  await server.stop()
  return { pressed, refusals }
}

/** On the open screen first, since opening one takes longest. Whatever ends something comes when the rest was tried. */
function takeNext(waiting: Way[], screen: string, random: () => number): Way {
  const harmless = waiting.filter(({ isLast }) => !isLast)
  const here = harmless.filter(way => way.screen === screen)
  const choice = [here, harmless, waiting].find(({ length }) => length) as Way[]
  // Every other time it goes on with what was found last: the commands lie in menus and dialogs.
  const deepest = Math.max(...choice.map(({ presses }) => presses.length))
  const deep = random() < 0.5 ? choice.filter(({ presses }) => presses.length === deepest) : choice
  const way = deep[Math.floor(random() * deep.length)] as Way
  waiting.splice(waiting.indexOf(way), 1)
  return way
}

async function settle(countAsking: () => number): Promise<void> {
  for (let quiet = 0, rounds = 0; quiet < 3 && rounds < 100; rounds++) {
    await delay(settleMs)
    quiet = countAsking() > 0 ? 0 : quiet + 1
  }
}

/** Whether all of them are still offered. `isAnew`: what was pressed before may have hidden them, such as the sidebar. */
async function go(page: Page, address: string, { screen, presses }: Way, { isAnew = false } = {}): Promise<boolean> {
  for (let tries = 0; !isAnew && tries < maxPresses && (await page.locator(layers).count()); tries++) {
    await page.keyboard.press('Escape')
    await delay(settleMs)
  }
  if (isAnew) await page.evaluate(() => localStorage.clear())
  if (isAnew || (await page.locator(layers).count()) || new URL(page.url()).pathname !== screen) {
    await page.goto(address, { waitUntil: 'domcontentloaded' })
    await page.locator(`main, ${layers}`).first().waitFor({ state: 'attached' })
    await delay(500)
  }
  for (const name of presses) {
    const findNow = () =>
      page.evaluate(findOffers, name).then(
        offers => offers.some(offer => offer.name === name),
        () => false,
      )
    for (let tries = 0; !(await findNow()); tries++) {
      if (tries >= 10) return false
      await delay(100)
    }
    await page.evaluate(fillIn)
    const pressing = page.locator('[data-pressed]').first().click({ timeout: 2000 })
    if (
      await pressing.then(
        () => false,
        () => true,
      )
    )
      return false
  }
  return true
}
