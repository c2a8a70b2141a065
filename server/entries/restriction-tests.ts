/**
 * What restrictions ask of entries. People look at the lists that others share with them in most of their requests, so a
 * test is made once, and asks each entry once. Nobody changes a filter or an entry in place.
 */
import type { NewEntry } from '#contract/entries'
import { dayAt, getZone } from '#shared/dates/zones'
import { isFilterTree } from '#shared/filters/check-tree'
import type { EntryTest, FilterContext } from '#shared/filters/context'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { compileStoredFilter } from '#shared/filters/stored-filter'
import { spend } from '#shared/utils/effort'
import { findAside } from '../aside'

interface Restriction {
  countOfTerms: number
  listElementsByUuid?: FilterContext['listElementsByUuid']
  /** By reader: a group shares one filter. */
  tests: Map<string, EntryTest>
}
const restrictions = new WeakMap<object, Restriction>()
const maxReaders = 1000
/** Nobody needs more to say what another one may see. Longer filters take from the time that such have with each reader. */
const maxUsualTerms = 100
const stepsPerTerm = 20

function findRestriction(filter: object): Restriction {
  const known = restrictions.get(filter)
  if (known) return known
  const countOfTerms = isFilterTree(filter) ? getAllFilterTerms(filter).length : 0
  const restriction: Restriction = { countOfTerms, tests: new Map() }
  restrictions.set(filter, restriction)
  return restriction
}

export const countTerms = (filter: object): number => findRestriction(filter).countOfTerms

/** Whose name, days and weeks the filter means. Tomorrow it means other days. */
function describeReader({ currentUser }: FilterContext): string {
  const zone = getZone(currentUser?.timezone)
  const today = dayAt(zone.wallClock(Date.now()))
  return [currentUser?.id, zone.id, currentUser?.settings?.startOfTheWeek, today].join(' ')
}

function askOnce(isMet: EntryTest): EntryTest {
  const answers = new WeakMap<NewEntry, boolean>()
  return entry => {
    const known = answers.get(entry)
    if (known !== undefined) return known
    const answer = isMet(entry)
    answers.set(entry, answer)
    return answer
  }
}

function compile(filter: object, context: FilterContext, countOfTerms: number): EntryTest | undefined {
  if (countOfTerms <= maxUsualTerms) return compileStoredFilter(filter, context)
  return findAside(
    { about: 'Long restrictions', whose: String(context.currentUser?.id) },
    () => {
      spend(stepsPerTerm * countOfTerms)
      return compileStoredFilter(filter, context)
    },
    undefined,
  )
}

/** Met by no entry while others have spent the reader's time. */
export function findRestrictionTest(filter: object, context: FilterContext): EntryTest {
  const restriction = findRestriction(filter)
  const { listElementsByUuid } = context
  if (restriction.listElementsByUuid !== listElementsByUuid || restriction.tests.size >= maxReaders) {
    restriction.listElementsByUuid = listElementsByUuid
    restriction.tests.clear()
  }
  const reader = describeReader(context)
  const known = restriction.tests.get(reader)
  if (known) return known
  const isMet = compile(filter, context, restriction.countOfTerms)
  if (!isMet) return () => false
  const askedOnce = askOnce(isMet)
  restriction.tests.set(reader, askedOnce)
  return askedOnce
}
