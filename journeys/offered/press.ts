/**
 * Presses what the screens offer to somebody, and notes what the server refuses. What is offered is read from the page:
 * links lead to further screens, and what opens (a menu, a dialog) offers more.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Page, Request, Response } from 'playwright'
import { unpack } from '#sdk/transport/message-pack'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'
import { makeRandom, type Random } from '#shared/utils/random'
import { type OfferedPerson, openSampleAs } from './people'

export interface Refusal {
  person: OfferedPerson
  /** The screen, and what was pressed there one after the other. */
  path: string
  request: string
}
export interface PressResult {
  pressed: number
  refusals: Refusal[]
}

interface PressPath {
  screen: string
  presses: readonly string[]
  /** It may end what others need. */
  isLast?: boolean | undefined
}
interface Refused {
  uuid: string
  error: ErrorRecord
}
interface Offer {
  name: string
  isDanger: boolean
  /** What looks like it has the same. */
  look: string
  /** Of a link: where it leads. */
  screen?: string | undefined
}
interface Front {
  /** Names the dialog, the menu or the view that is in front. */
  place: string
  isLayer: boolean
  offers: Offer[]
}

/** A menu, the dialog of one of its items, a choice in there, and the question whether it is meant. */
const maxPresses = 5
const maxAlike = 15
const settleMs = 40
/** In milliseconds. A busy machine may take its time. */
const maxWaitMs = 150_000
const signOut = 'Sign out'
const packedType = 'application/msgpack'
const layers = '.tavrik-ui-dialog:visible'
const writePath = ({ screen, presses }: PressPath) => `${screen}: ${presses.join(' › ')}`
/** A view of a list has its own key in the address. What else stands there opens something in front, as an entry. */
function screenOf(address: string): string {
  const { pathname, searchParams } = new URL(address)
  const path = pathname.replace(/\/i\/.*/, '')
  return searchParams.has('v') ? `${path}?v=${searchParams.get('v')}` : path
}

/**
 * Runs in the page: what can be pressed in front, by its name. The first of several with one name is meant, and of rows
 * and options that are alike the first three.
 */
function findFront(wanted: string): Front {
  const layers = [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog')].filter(each => each.offsetParent)
  const layer = layers.at(-1)
  const front = layer ?? document.body
  const pressable =
    'a[href], button, [role^=menuitem], [role=tab], [role=switch], [role=checkbox], [role=option], input'
  const read = (element: Element | null | undefined) => element?.textContent?.replace(/\s+/g, ' ').trim().slice(0, 60)
  const isOneOfMany = (element: Element): boolean => {
    const item = element.closest('[role=option], [role=row], [role=gridcell], [role=listitem], li, article')
    if (!item || element.closest('[role^=menu]')) return false
    const isAlike = (other: Element) => other.tagName === item.tagName && other.className === item.className
    return [...(item.parentElement?.children ?? [])].filter(isAlike).indexOf(item) > 2
  }
  const offers = new Map<string, Offer>()
  for (const previous of document.querySelectorAll('[data-pressed]')) previous.removeAttribute('data-pressed')
  for (const element of front.querySelectorAll<HTMLElement>(pressable)) {
    const { width, height } = element.getBoundingClientRect()
    const isText = element instanceof HTMLInputElement && !['checkbox', 'radio'].includes(element.type)
    const isOff = element.matches(':disabled, [aria-disabled=true], [inert] *') || isText
    const isLink = element instanceof HTMLAnchorElement
    const isOutside = isLink && element.origin !== location.origin
    const words = element.getAttribute('aria-label') ?? element.textContent ?? ''
    const name = words.replace(/\s+/g, ' ').trim().slice(0, 60)
    if (!width || !height || isOff || isOutside || !name || offers.has(name)) continue
    if (!isLink && isOneOfMany(element)) continue
    const screen = isLink && element.href !== location.href ? element.href : undefined
    offers.set(name, { name, isDanger: /danger/.test(element.className), look: element.className, screen })
    if (name === wanted) element.setAttribute('data-pressed', '')
  }
  const title = layer
    ? (read(layer.querySelector('.tavrik-ui-dialog__title, h1, h2')) ?? read(layer))
    : (read(document.querySelector('[role=tab][aria-selected=true], [aria-current=page][role=tab]')) ??
      location.pathname.split('/')[1])
  return { place: title ?? '', isLayer: layer !== undefined, offers: [...offers.values()] }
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

/** Several changes may travel in one request: then the answer names those that were refused. */
export async function findRefusals(response: Response): Promise<string[]> {
  const { pathname } = new URL(response.url())
  if (!pathname.startsWith('/api/')) return []
  const request = response.request()
  const path = pathname.replace('/api/v1/', '').replace(/[0-9a-f-]{36}|\d+/g, '#')
  const name = `${request.method()} ${path}`
  // A new entry may be asked for before it has been sent.
  if (name === 'GET lists/#/entries/#' && response.status() === 404) return []
  const isRefused = response.status() >= 400
  if (!isRefused && name !== 'POST actions') return []
  const type = response.headers()['content-type'] ?? ''
  // Whoever leaves a screen doesn't wait for its answers.
  const answer = await response.body().then(
    bytes => (type.startsWith(packedType) ? unpack(new Uint8Array(bytes).buffer) : JSON.parse(bytes.toString())),
    () => undefined,
  )
  const errors: unknown[] = isRefused ? [answer?.error] : (answer?.refused ?? []).map(({ error }: Refused) => error)
  const actions = name === 'POST actions' ? (request.postData()?.match(/[A-Z]+_[A-Z_]+/g) ?? []) : []
  return errors.map(error => {
    const { key, message } = TavrikError.from(error)
    return `${[name, ...new Set(actions)].join(' ')} ${response.status()} ${key}: ${message}`
  })
}

export async function pressAll(
  browser: Browser,
  client: string,
  person: OfferedPerson,
  {
    seed = 1,
    most = Number.POSITIVE_INFINITY,
    note,
  }: { seed?: number; most?: number | undefined; note?: (refusal: string) => void } = {},
): Promise<PressResult> {
  const server = await openSampleAs(person, client)
  const random = makeRandom(seed)
  const refusals: Refusal[] = []
  const context = await browser.newContext({ locale: 'en', serviceWorkers: 'block', acceptDownloads: false })
  context.setDefaultTimeout(maxWaitMs)
  // Requests of a worker that pages share are not to be seen from here.
  await context.addInitScript(() => {
    localStorage.setItem('tavrik-sdk-thread', 'page')
    globalThis.open = () => null
    globalThis.print = () => {}
  })
  /** Whoever has signed out comes back. */
  async function signIn(): Promise<boolean> {
    if ((await context.cookies()).some(({ name }) => name === 'access_token')) return false
    const token = server.findToken()
    if (!token) return false
    await context.addCookies([{ name: 'access_token', value: token, url: server.url }])
    return true
  }

  const screens = new Set(server.screens)
  const waiting: PressPath[] = server.screens.map(screen => ({ screen, presses: [] }))
  function addScreen(screen: string): void {
    if (!screens.has(screen)) waiting.push({ screen, presses: [] })
    screens.add(screen)
  }
  /** The screen, and what opened that which is in front. */
  let here: PressPath = { screen: '', presses: [] }
  let way: PressPath = here
  let asking = 0
  /** Answers may arrive when the next way has begun. */
  const waysOfRequests = new WeakMap<Request, PressPath>()
  context.on('request', request => {
    asking++
    waysOfRequests.set(request, way)
  })
  context.on('requestfailed', () => asking--)
  context.on('response', async response => {
    const from = waysOfRequests.get(response.request()) ?? way
    for (const request of await findRefusals(response).finally(() => asking--)) {
      // The screen that somebody leaves by signing out may still be asking.
      if (from.presses.at(-1) === signOut) continue
      refusals.push({ person, path: writePath(from), request })
      note?.(`${writePath(from)}\n  ${request}`)
    }
  })
  const page = await context.newPage()
  page.on('dialog', dialog => void dialog.accept().catch(() => {}))
  page.on('filechooser', () => {})

  const known = new Set<string>()
  const counts = new Map<string, number>()
  const pathsTo = new Map<string, readonly string[]>()
  let pressed = 0
  while (waiting.length && pressed < most) {
    way = takeNext(waiting, here, random)
    const isInFront =
      way.screen === here.screen && way.presses.length > 0 && isSame(way.presses.slice(0, -1), here.presses)
    const isAnew = await signIn()
    const isThere =
      (isInFront && !isAnew && (await press(page, way.presses.at(-1) as string))) ||
      (await go(page, server.url, way, { isAnew }).catch(() => false)) ||
      (await go(page, server.url, way, { isAnew: true }))
    if (way.presses.length && isThere) pressed++
    await settle(() => asking)

    const { place, isLayer, offers } = await look(page)
    const screen = screenOf(page.url())
    const toOffer = ({ name }: Offer) => `${place} › ${name.replace(/\d+/g, '#')}`
    if (!isLayer) addScreen(screen)
    // What is in front may have opened just now, have been there before, or be what was behind. There, a press may have
    // brought something new, as selecting does.
    if (isLayer && !pathsTo.has(place)) pathsTo.set(place, way.presses)
    const isNew = offers.some(offer => !offer.screen && !known.has(toOffer(offer)))
    here = { screen, presses: (isLayer ? pathsTo.get(place) : isNew && way.screen === screen && way.presses) || [] }
    if (here.presses.length >= maxPresses) continue
    for (const offer of offers) {
      const { name, isDanger, screen: address } = offer
      if (address) addScreen(screenOf(address))
      if (address || known.has(toOffer(offer))) continue
      known.add(toOffer(offer))
      const alike = `${place} ${offer.look}`
      counts.set(alike, (counts.get(alike) ?? 0) + 1)
      // They hold data, such as the entries of a list.
      if (isLayer && (counts.get(alike) ?? 0) > maxAlike) continue
      waiting.push({ ...here, presses: [...here.presses, name], isLast: isDanger || name === signOut || way.isLast })
    }
  }
  await context.close()
  await server.stop()
  return { pressed, refusals }
}

const isSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((name, index) => name === other[index])

/** What is in front first, since opening takes longest. Whatever ends something comes when the rest was tried. */
function takeNext(waiting: PressPath[], here: PressPath, random: Random): PressPath {
  const harmless = waiting.filter(({ isLast }) => !isLast)
  const onScreen = harmless.filter(({ screen }) => screen === here.screen)
  const inFront = onScreen.filter(({ presses }) => presses.length && isSame(presses.slice(0, -1), here.presses))
  const choice = [inFront, onScreen, harmless, waiting].find(({ length }) => length) as PressPath[]
  const way = random.pick(choice)
  waiting.splice(waiting.indexOf(way), 1)
  return way
}

async function settle(countAsking: () => number): Promise<void> {
  for (let quiet = 0, rounds = 0; quiet < 3 && rounds < 100; rounds++) {
    await delay(settleMs)
    quiet = countAsking() > 0 ? 0 : quiet + 1
  }
}

/** A press may have loaded the page anew. */
const look = (page: Page): Promise<Front> =>
  page.evaluate(findFront, '').catch(async () => {
    await page.locator(`main, ${layers}`).first().waitFor({ state: 'attached' })
    return page.evaluate(findFront, '')
  })

/** Whether it was still offered. */
async function press(page: Page, name: string): Promise<boolean> {
  const findNow = () =>
    page.evaluate(findFront, name).then(
      ({ offers }) => offers.some(offer => offer.name === name),
      () => false,
    )
  for (let tries = 0; !(await findNow()); tries++) {
    if (tries >= 10) return false
    await delay(100)
  }
  await page.evaluate(fillIn)
  return page
    .locator('[data-pressed]')
    .first()
    .click({ timeout: 2000 })
    .then(
      () => true,
      () => false,
    )
}

/** `isAnew`: what was pressed before may have hidden something, such as the sidebar. */
async function go(
  page: Page,
  server: string,
  { screen, presses }: PressPath,
  { isAnew = false } = {},
): Promise<boolean> {
  for (let tries = 0; !isAnew && tries < maxPresses && (await page.locator(layers).count()); tries++) {
    await page.keyboard.press('Escape')
    await delay(settleMs)
  }
  const isThere = async () => screenOf(page.url()) === screen && !(await page.locator(layers).count())
  if (!isAnew && page.url().startsWith('http') && !(await isThere())) {
    // As the browser's Back does it, which is much quicker than a reload.
    await page.evaluate(path => {
      history.pushState(null, '', path)
      dispatchEvent(new PopStateEvent('popstate'))
    }, screen)
    await delay(500)
  }
  if (isAnew && page.url().startsWith('http')) await page.evaluate(() => localStorage.clear()).catch(() => {})
  if (isAnew || !(await isThere())) {
    await page.goto(server + screen, { waitUntil: 'domcontentloaded' })
    await page.locator(`main, ${layers}`).first().waitFor({ state: 'attached' })
    await delay(500)
  }
  for (const name of presses) if (!(await press(page, name))) return false
  return true
}
