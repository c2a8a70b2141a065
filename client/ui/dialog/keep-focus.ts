/** Keeps the focus of those who work by keys on the page. */
import { type Scope, tavrikIsOnMobile } from '#client/core'
import { focusedElement, isReachable, pressable, reachable, stopgap, writable } from './focus'

/** In milliseconds: time for whoever knows better where the focus belongs, and for a new screen to come. */
const graceMs = 100
const maxSearchMs = 3000
/** In each open dialog, and in the page: whoever walks through a long dialog still comes from somewhere. */
const maxVisited = 12
const pressing = new Set(['Enter', ' ', 'Escape', 'Delete', 'Backspace'])
/** More than that is a list, a bar or a screen. */
const maxInGroup = 3

/** The last one first. */
let visited: readonly Visited[] = []

interface Visited {
  element: HTMLElement
  /** From the inside out. */
  parents: readonly Element[]
  screen: Element | undefined
  rect: DOMRect
}

/**
 * A control can go while it has the focus, such as the button that closes a panel, or a link with its whole screen. Who
 * works by keys then goes on at what took its place, at what they were at before, or at the beginning of the new screen.
 */
export function keepFocus(scope: Scope): void {
  if (tavrikIsOnMobile) return
  let isByKeys = false
  /** The last key was one of a text. */
  let isTyping = false

  function search(timeLeft: number): void {
    const last = visited[0]
    if (!last || !isByKeys || focusedElement()) return
    // What drops down takes a moment to go, and its field with it.
    const next = isReachable(last.element) ? undefined : calm(findNext(visited), last)
    stopgap.element = next
    if (next) next.focus({ preventScroll: next.matches('main') })
    else if (timeLeft > 0) scope.after(graceMs, () => search(timeLeft - graceMs))
  }
  /** Whoever is in the middle of a sentence when its field goes, such as with a task that is taken away, presses no button. */
  const calm = (next: HTMLElement | undefined, { element, screen }: Visited) => {
    if (!next || !isTyping || !element.matches(writable) || next.matches(writable)) return next
    return screen instanceof HTMLElement && screen.isConnected ? focusable(screen) : focusableScreen()
  }
  /** Not every browser tells that the focus went with its element, such as the field of a dropdown after Enter. */
  function watch(present: HTMLElement, timeLeft: number): void {
    if (!focusedElement() && !present.isConnected) search(timeLeft)
    else if (focusedElement() === present && timeLeft > 0)
      scope.after(graceMs, () => watch(present, timeLeft - graceMs))
  }
  const notePointer = () => {
    isByKeys = false
  }
  scope.listen(window, 'pointerdown', notePointer, { capture: true })
  const noteKey = ({ key, repeat, ctrlKey, metaKey }: KeyboardEvent) => {
    if (key === 'Tab') search(0)
    isByKeys = true
    isTyping = key.length === 1 && !ctrlKey && !metaKey
    const present = focusedElement()
    if (present && !repeat && pressing.has(key)) watch(present, maxSearchMs)
  }
  scope.listen<KeyboardEvent>(window, 'keydown', noteKey, { capture: true })
  scope.listen<FocusEvent>(document, 'focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return
    const parents: Element[] = []
    for (let parent = target.parentElement; parent; parent = parent.parentElement) parents.push(parent)
    const screen = parents.find(parent => parent.matches(screens))
    const present = { element: target, parents, screen, rect: target.getBoundingClientRect() }
    // Nobody was at what the focus only passes, on its way out of a list.
    scope.after(0, () => document.activeElement === target && remember(present))
  })
  scope.listen<FocusEvent>(document, 'focusout', ({ relatedTarget }) => {
    if (!relatedTarget) scope.after(graceMs, () => search(maxSearchMs))
  })
}

/** Leads from a field that stays back to where people came from. */
export function leaveField(field: HTMLElement): void {
  const dialog = field.closest('.tavrik-ui-dialog') ?? document.body
  field.blur()
  const isWanted = ({ element }: Visited) =>
    element !== field && dialog.contains(element) && isReachable(element) && !element.matches(writable)
  if (!focusedElement()) visited.find(isWanted)?.element.focus({ preventScroll: true })
}

function remember(present: Visited): void {
  const others = visited.filter(each => each.element !== present.element && each.screen?.isConnected !== false)
  const beside = others.filter(each => each.screen === present.screen)
  const forgotten = new Set(beside.slice(maxVisited - 1))
  visited = [present, ...others.filter(each => !forgotten.has(each))]
}

const screens = 'main, .tavrik-ui-dialog'
/** Rows that went wait in the page for their next entry, out of sight. */
const isInSight = (element: Element) => element.checkVisibility({ visibilityProperty: true })

function findNext(visited: readonly Visited[]): HTMLElement | undefined {
  const screen = visited[0]?.screen
  if (screen?.matches('main') && !screen.isConnected) return focusableScreen()
  const within = screen?.isConnected ? screen : document.body
  for (const each of visited) {
    const isThere = within.contains(each.element) && isReachable(each.element) && !each.element.matches(writable)
    const next = isThere ? each.element : (findMoved(each, within) ?? findSuccessor(each))
    if (next) return next
  }
  return screen?.isConnected && screen instanceof HTMLElement ? focusable(screen) : focusableScreen()
}

/** The card of an entry that went to another column is a new element there. */
function findMoved({ element }: Visited, within: Element): HTMLElement | undefined {
  const uuid = element.getAttribute('list-entry-uuid')
  if (isInSight(element) || !uuid) return undefined
  const same = `${element.localName}[list-entry-uuid="${CSS.escape(uuid)}"]`
  return [...within.querySelectorAll<HTMLElement>(same)].find(isReachable)
}

/**
 * What is of the same kind, and now stands where the other one stood. Else the few controls that it was one of, such as
 * those of a question: Tab leads on from there, and no key presses another one by mistake.
 */
function findSuccessor({ element, parents, rect }: Visited): HTMLElement | undefined {
  const around = parents.find(isInSight)
  if (isInSight(element) || !around?.closest(screens)) return undefined
  const { x, y, width, height } = rect
  const there = document.elementFromPoint(x + width / 2, y + height / 2)?.closest<HTMLElement>(pressable)
  const isOfSameKind = there?.localName === element.localName && there.classList[0] === element.classList[0]
  if (there && isOfSameKind && around.contains(there) && isReachable(there)) return there
  const count = reachable(around).length
  return around instanceof HTMLElement && !around.matches(screens) && count > 0 && count <= maxInGroup
    ? focusable(around)
    : undefined
}

function focusable(screen: HTMLElement): HTMLElement {
  if (!screen.hasAttribute('tabindex')) screen.tabIndex = -1
  return screen
}

/** The next press of Tab leads into it. */
export function focusableScreen(): HTMLElement | undefined {
  const screen = document.querySelector<HTMLElement>('main')
  return screen ? focusable(screen) : undefined
}
