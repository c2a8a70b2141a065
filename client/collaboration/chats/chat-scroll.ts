/**
 * Where a chat is scrolled to. Positions count from the newest end: 0 shows the newest messages, older ones are
 * negative.
 *
 * Always true: what the reader looks at stays in place while messages come, go or change their size, on either side.
 * Only who is at the newest end goes along with it.
 */
import { type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'

interface ChatScrollOptions {
  /** Newer messages wait beyond the end: being there is not being at the newest. */
  hasNewer$: Observable<boolean>
  onNearOldest(): void
  onNearNewest(): void
}

/** In pixels. */
const nearEnd = 800
const atEnd = 4

export interface ChatScroll {
  scrollTop$: Observable<number>
  /** From the oldest end of what is loaded. */
  distanceFromTop$: Observable<number>
  follow(container: HTMLElement): Stop
  /** Before rows come or go: what is in sight now has to stay there. */
  noteSeen(): void
  scrollDown(animate?: boolean): void
  scrollUp(): void
  scrollTo(position: number): void
  findRow(uuid: string): HTMLElement | undefined
  /** Puts the row into the middle. */
  showRow(row: HTMLElement, animate: boolean): void
}

export function makeChatScroll(scope: Scope, { hasNewer$, onNearOldest, onNearNewest }: ChatScrollOptions): ChatScroll {
  const scrollTop$ = ObservableValue(0)
  const distanceFromTop$ = ObservableValue(0)
  let container: HTMLElement | undefined
  let isAtNewest = true
  /** The rows in sight, with where they stand. */
  let seen: { row: Element; top: number }[] = []

  const rowsOf = () => container?.querySelectorAll<HTMLElement>('[activity-uuid]') ?? []

  function noteSeen(): void {
    if (!container) return
    const frame = container.getBoundingClientRect()
    seen = []
    for (const row of rowsOf()) {
      const { top, bottom } = row.getBoundingClientRect()
      if (bottom > frame.top && top < frame.bottom) seen.push({ row, top: top - frame.top })
    }
  }

  function note(): void {
    if (!container) return
    const { scrollTop, scrollHeight, clientHeight } = container
    isAtNewest = scrollTop > -atEnd && !peek(hasNewer$)
    scrollTop$.setValue(Math.min(scrollTop, 0))
    distanceFromTop$.setValue(Math.max(scrollHeight - clientHeight + scrollTop, 0))
    noteSeen()
    if (scrollHeight - clientHeight + scrollTop < nearEnd) onNearOldest()
    if (scrollTop > -nearEnd) onNearNewest()
  }

  /** After the content has another size, and before anybody sees it. */
  function holdPlace(): void {
    if (!container) return
    if (isAtNewest) container.scrollTop = 0
    else {
      const held = seen.find(({ row }) => row.isConnected)
      const shift = held ? held.row.getBoundingClientRect().top - container.getBoundingClientRect().top - held.top : 0
      if (shift) container.scrollTop += shift
    }
    note()
  }

  function scrollTo(position: number, behavior: ScrollBehavior = 'instant'): void {
    container?.scrollTo({ top: position, behavior })
    if (behavior === 'instant') note()
  }
  const wayOf = (animate: boolean | undefined): ScrollBehavior =>
    animate && !matchMedia('(prefers-reduced-motion: reduce)').matches ? 'smooth' : 'instant'

  return {
    scrollTop$: scrollTop$.readOnly(),
    distanceFromTop$: distanceFromTop$.readOnly(),
    follow(element) {
      container = element
      const life = scope.child('chat scroll')
      life.listen(element, 'scroll', note, { passive: true })
      const observer = new ResizeObserver(holdPlace)
      for (const part of [element, ...element.children]) observer.observe(part)
      life.own(() => observer.disconnect())
      // Where as much comes at one end as goes at the other, the size stays.
      const changes = new MutationObserver(holdPlace)
      changes.observe(element, { childList: true, subtree: true })
      life.own(() => changes.disconnect())
      life.own(() => {
        container = undefined
      })
      return () => life.end()
    },
    noteSeen,
    scrollDown(animate) {
      isAtNewest = !peek(hasNewer$)
      scrollTo(0, wayOf(animate))
    },
    scrollUp: () => container && scrollTo(container.clientHeight - container.scrollHeight, wayOf(true)),
    scrollTo: position => scrollTo(position),
    findRow: uuid => [...rowsOf()].find(row => row.getAttribute('activity-uuid') === uuid),
    showRow(row, animate) {
      isAtNewest = false
      row.scrollIntoView({ block: 'center', behavior: wayOf(animate) })
      if (!animate) note()
    },
  }
}
