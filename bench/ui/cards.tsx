/** Entry cards over a store in memory, which count what they cost. */
import { options, type VNode } from 'preact'
import { ObservableValue } from '#client/core'
import { EntryCard, type EntryCardProps } from '#client/lists/card'
import type { EntryValues } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../client/testing'

export interface CostOfCards {
  requests: number
  /** When one of the entries changes. */
  renderedAgain: number
}

let rendered = 0
/** By what each card was given. */
const drawnCards = new Set<unknown>()
/** What Preact calls before each rendering; its built files have short names. */
const hooks = options as { __r?: (node: VNode) => void }
/**
 * Whatever hook was there before is kept and called after ours, or its owner would stop working.
 */
const others = hooks.__r
hooks.__r = node => {
  if (typeof node.type === 'function' && node.type.displayName === 'tavrikBadge') {
    // Counts every rendering, also repeated ones of the same card, which makes it fit for telling
    // whether drawing goes on. The set below holds a card once, however often it is drawn.
    rendered++
    drawnCards.add((node.props as unknown as EntryCardProps).entry$)
  }
  others?.(node)
}

/** Nothing has come for this long. */
const quietMs = 500
/**
 * Returns once the count has stayed the same for a whole pause. NaN equals nothing, so there is at
 * least one pause even if the count does not move at all.
 */
async function untilQuiet(count: () => number): Promise<void> {
  let seen = Number.NaN
  while (seen !== count()) {
    seen = count()
    await new Promise(resolve => setTimeout(resolve, quietMs))
  }
}

async function measureCards(count: number): Promise<CostOfCards> {
  const entries = Array.from({ length: count }, (_, index) => anEntry(`task-${index}`, { title_text: `Task ${index}` }))
  const { application, show, onAnswer } = await openTestPage({ entries })
  const store = application.get('TavrikStore')
  const list$ = ObservableValue(await store.list({ id: 1 }).load())
  await untilQuiet(() => rendered)
  let requests = 0
  // Registered after the list is loaded and things are quiet, so that only answers from here on
  // are counted.
  onAnswer(() => requests++)
  const place = show(entries.map(entry => <EntryCard key={entry.uuid} list$={list$} entry$={ObservableValue(entry)} />))
  // Both counts only grow, so their sum stands still only when neither moves.
  await untilQuiet(() => requests + rendered)
  if (place.querySelectorAll('.tavrik-badge').length !== count) throw new Error('Not every card is on the page')

  // Kept before the change below, whose own answers would otherwise be added.
  const asked = requests
  // Forgets the first drawing: if the change then draws one card three times, `renderedAgain` is
  // 1.
  drawnCards.clear()
  const changed: EntryValues = { title_text: 'Another title' }
  await store.dispatch(store.entry({ listId: 1, uuid: 'task-0' }).update(changed))
  await untilQuiet(() => rendered)
  if (!place.textContent?.includes('Another title')) throw new Error('The change is not on the page')
  return { requests: asked, renderedAgain: drawnCards.size }
}

Object.assign(window, { measureCards })
