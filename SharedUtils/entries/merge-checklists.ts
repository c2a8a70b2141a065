/**
 * Two people change the checklists of an entry at the same time. A change comes with the checklists that its user saw,
 * so what they did can be told from what they merely passed on, and only that is done to those of now.
 */
import { isEqual, omit, pickBy } from 'es-toolkit'
import { type Base, baseOf } from '#contract/base'
import type { Checklist, ChecklistsChange } from '#contract/entries'
import { keepBothTexts } from '../text/join-texts'
import { noteLeftAlone } from '../utils/left-alone'
import { mergeValues } from '../utils/merge'

type Items = readonly Checklist['items'][number][]

export function mergeChecklists(present: readonly Checklist[], change: ChecklistsChange): Checklist[] {
  const merged = merge(present, change)
  const { undoes, ...base } = baseOf<Checklist[]>(change)
  if (undoes && !isEqual(merged, merge(present, { ...change, base }))) noteLeftAlone()
  return merged
}

function merge(present: readonly Checklist[], change: ChecklistsChange): Checklist[] {
  const { checklists } = change
  const { values: seen = [], undoes } = baseOf<Checklist[]>(change)
  const isUndo = undoes !== undefined
  if (isEqual(present, seen)) return [...checklists]
  const byUuid = (all: readonly Checklist[]) => new Map(all.map(each => [each.uuid, each]))
  const presentByUuid = byUuid(present)
  const seenByUuid = byUuid(seen)
  const wantedByUuid = byUuid(checklists)
  const merged = checklists.flatMap(wanted => {
    const now = presentByUuid.get(wanted.uuid)
    const before = seenByUuid.get(wanted.uuid)
    // Two changes that each made the list: what the other one wrote into it stays.
    if (!before)
      return now && !isEqual(now, wanted) ? mergeChecklist(now, wanted, { ...now, items: [] }, isUndo) : wanted
    // One that somebody removed stays away, unless something was written into it since.
    if (!now) return isUndo || isEqual(wanted, before) ? [] : wanted
    return mergeChecklist(now, wanted, before, isUndo)
  })
  /** Whoever takes back a list that they made leaves in it what others have written there. */
  const leaveToOthers = (now: Checklist): Checklist[] => {
    const before = seenByUuid.get(now.uuid)
    if (!before) return [now]
    const left = isUndo ? mergeChecklist(now, { ...before, items: [] }, before, isUndo) : undefined
    return left?.items.length ? [left] : []
  }
  return [...merged, ...present.filter(({ uuid }) => !wantedByUuid.has(uuid)).flatMap(leaveToOthers)]
}

function mergeChecklist(present: Checklist, wanted: Checklist, seen: Checklist, isUndo: boolean): Checklist {
  const base: Base = { values: seen, ...(isUndo && { undoes: 'value' }) }
  const written = pickBy(omit(wanted, ['items']), (value, name) => !isEqual(value, seen[name]))
  const items = mergeItems(present.items ?? [], wanted.items ?? [], seen.items ?? [], isUndo)
  return { ...present, ...mergeValues(present, written, base), items }
}

function mergeItems(present: Items, wanted: Items, seen: Items, isUndo: boolean): Checklist['items'] {
  const mine = findAgain(seen, wanted)
  const theirs = findAgain(seen, present)
  const merged = seen.map((before, index) => {
    const own = wanted[mine[index] ?? -1]
    const other = present[theirs[index] ?? -1]
    if (!own) return isUndo && other && !isEqual(other, before) ? other : undefined
    const isRenamed = own.text !== before.text
    if (!other) return isRenamed && !isUndo ? { ...own } : undefined
    return {
      ...other,
      text: isRenamed ? keepBothTexts(before.text, other.text, own.text, { isUndo }) : other.text,
      checked: own.checked === before.checked ? other.checked : own.checked,
    }
  })
  const linesOf = (items: Items, places: readonly number[]) => {
    const lines: (Items[number] | undefined)[] = [...items]
    for (const [index, place] of places.entries()) if (place >= 0) lines[place] = merged[index]
    return lines.filter(line => line !== undefined)
  }
  const known = mine.filter(place => place >= 0)
  const hasMoved = known.some((place, index) => place < (known[index - 1] ?? 0))
  const own = linesOf(wanted, mine)
  const others = linesOf(present, theirs)
  return hasMoved ? insertNew(own, others) : insertNew(others, own)
}

/** Where each item of the first list stands in the second; -1 when it is gone. Items have no identity but their text. */
function findAgain(items: Items, later: Items): number[] {
  const free = new Set(later.keys())
  const places = items.map(({ text }, index) => (later[index]?.text === text && free.delete(index) ? index : -1))
  const byText = new Map<string, number[]>()
  for (const index of free) {
    const { text } = later[index] as Items[number]
    const others = byText.get(text)
    if (others) others.push(index)
    else byText.set(text, [index])
  }
  for (const [index, { text }] of items.entries()) {
    const place = places[index] === -1 ? byText.get(text)?.shift() : undefined
    if (place !== undefined && free.delete(place)) places[index] = place
  }
  // Another text in the same place is the same item with a new text.
  return places.map((place, index) => (place === -1 && free.delete(index) ? index : place))
}

/** What only the second list holds comes behind the item that it follows there. */
function insertNew(lines: Items, others: Items): Checklist['items'] {
  const known = new Set(lines)
  const behind = new Map<Items[number] | undefined, Items[number][]>()
  let last: Items[number] | undefined
  for (const line of others) {
    if (known.has(line)) last = line
    else if (behind.get(last)?.push(line) === undefined) behind.set(last, [line])
  }
  const following = (line?: Items[number]) => behind.get(line) ?? []
  return [...following(), ...lines.flatMap(line => [line, ...following(line)])]
}
