/**
 * Two people change one list while connections break, answers get lost, browsers crash and the server starts anew.
 * In the end both see what the server has, every change that nobody took back was carried out once, and each field
 * holds what was written to it last.
 */
import { delay, isEqual } from 'es-toolkit'
import type { Browser } from 'playwright'
import { baseOf } from '#contract/base'
import type { ListEntry } from '#contract/entries'
import { makeRandom } from '#shared/utils/random'
import { type Deed, openPerson, type SimulatedPerson, takesBack } from './person'
import { type ChaosPlatform, openPlatform } from './platform'

const steps = 40
const kinds: readonly Deed['kind'][] = [
  'write',
  'write',
  'count',
  'count',
  'check',
  'add',
  'move',
  'move',
  'archive',
  'restore',
  'undo',
  'redo',
  'decide',
]
/** Changes of many entries at once, moves in the tree, and the other roads on which people take something back. */
const kindsOfMany: readonly Deed['kind'][] = [
  'paste',
  'countMany',
  'archiveMany',
  'restoreAll',
  'nest',
  'nest',
  'undo',
  'undoByNotice',
  'undoInHistory',
]
const places = ['shared', 'dedicated', 'page'] as const
/** Ends a run that hangs. A sound one needs a few seconds, on a very busy machine a minute. */
const patience = 300_000
const minInterruptions = 5

type Trouble = (platform: ChaosPlatform, person: SimulatedPerson) => unknown
const troubles: Readonly<Record<string, Trouble>> = {
  'the connection is cut': ({ faults }) => faults.cut(true),
  'a request is lost': ({ faults }) => faults.cutNext('*'),
  'an answer is lost': ({ faults }) => faults.loseNextAnswer('*'),
  'the disk fails once': ({ faults }) => faults.failNextCommit(),
  'a change is refused': ({ faults }) =>
    faults.refuseNext('PUT lists/:listAllId/entries/:entryAllId', 'API_LIMIT_EXCEEDED'),
  async 'a browser crashes'({ faults }, person) {
    faults.cut(false)
    await person.crash()
  },
  'the server starts anew': platform => platform.restart(),
}
/** These are answered. All others interrupt something. */
const refusals = ['the disk fails once', 'a change is refused']

/** Half of these come while somebody is at work. What they cut off of taking changes back nobody could tell. */
const crashes = ['a browser crashes', 'the server starts anew']
/** In milliseconds: by then a change is stored, on its way or answered. */
const maxHeadStartMs = 40

/** Says what was wrong in the end; nothing when all was right. */
export async function run(
  seed: number,
  { browser, client, changesMany = false }: { browser: Browser; client: string; changesMany?: boolean },
): Promise<string[]> {
  const random = makeRandom(seed)
  const interruptions = makeRandom(seed)
  const ofMany = makeRandom(seed)
  const platform = await openPlatform(client)
  let people: SimulatedPerson[] = []
  const log: string[] = []
  const happens = async (what: string, happening: unknown) => {
    log.push(what)
    const outcome = await inTime(happening)
    if (outcome) log.push(`  ${outcome}`)
  }
  let refusalsLeft = steps / 5 - minInterruptions
  function pickTrouble(): [name: string, trouble: Trouble] {
    const possible = Object.entries(troubles).filter(([name]) => refusalsLeft > 0 || !refusals.includes(name))
    const picked = random.pick(possible)
    if (refusals.includes(picked[0])) refusalsLeft--
    return picked
  }
  function pickKind(): Deed['kind'] {
    const kind = random.pick(kinds)
    return changesMany && ofMany.next() < 0.4 ? ofMany.pick(kindsOfMany) : kind
  }
  /** In half of the runs the first copies are made in the middle of it all. */
  const firstCopyAt = seed % 2 ? seed % steps : 0
  try {
    people = await inTime(
      Promise.all(platform.accounts.map(account => openPerson(browser, platform, account, random.pick(places)))),
    )
    for (let step = 0; step < steps; step++) {
      if (step === firstCopyAt)
        await inTime(Promise.all(people.map(person => person.keepList({ shouldWait: step === 0 }))))
      const person = random.pick(people)
      // Every fifth step something breaks, and what was cut is mended two steps later.
      const [troubleName = '', trouble] = step % 5 === 2 ? pickTrouble() : []
      const deed = {
        kind: pickKind(),
        which: random.next(),
        where: random.next(),
        value: step,
        uuid: random.uuid(),
      }
      const deedName = `${step} ${person.name}: ${deed.kind}`
      const isInterrupted = crashes.includes(troubleName) && !takesBack(deed.kind) && interruptions.next() < 0.5
      if (isInterrupted) {
        const acting = person.act(deed).catch(String)
        await delay(interruptions.below(maxHeadStartMs))
        await happens(`${troubleName} during:`, trouble?.(platform, person))
        await happens(deedName, acting)
        continue
      }
      if (trouble) await happens(troubleName, trouble(platform, person))
      if (step % 5 === 4) platform.faults.cut(false)
      await happens(deedName, person.act(deed))
    }
    platform.faults.cut(false)
    const differences = await findDifferences(platform, people)
    return differences.length ? [...differences, ...log] : []
  } catch (error) {
    return [String(error), ...log]
  } finally {
    await Promise.all(people.map(person => person.close()))
    await platform.close()
  }
}

/** A store that never answers is a fault as well. */
const inTime = <T>(answer: T): Promise<Awaited<T>> =>
  Promise.race([
    answer,
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new Error('The store does not answer')), patience).unref(),
    ),
  ])

async function findDifferences(platform: ChaosPlatform, people: readonly SimulatedPerson[]): Promise<string[]> {
  let differences: string[] = []
  for (const until = Date.now() + patience; Date.now() < until; ) {
    const waiting = (await inTime(Promise.all(people.map(person => person.send())))).flat()
    differences = waiting.length
      ? waiting.map(action => `still queued: ${JSON.stringify(action)}`)
      : await compare(platform, people)
    if (!differences.length) break
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  const known = platform.known()
  const lost = people.flatMap(person =>
    person
      .kept()
      .filter(uuid => !known.has(uuid) && !wentWithLater(uuid, person, platform, known))
      .flatMap(uuid => [`lost: ${uuid}`, ...tellHistory(person, known)]),
  )
  const writes = platform.writes.map(({ uuid }) => uuid)
  const repeated = writes.filter((write, place) => writes.indexOf(write) < place)
  return [
    ...differences,
    ...lost,
    ...repeated.map(write => `carried out again: ${write}`),
    ...(await findWrongValues(platform, people)),
  ]
}

/** All that stood in this person's queue, in its order. */
const tellHistory = ({ name, noted }: SimulatedPerson, known: ReadonlySet<string>) =>
  [...noted.values()].map(({ uuid, joined = [], action, identifiers, payload }) =>
    [
      `  ${name}: ${uuid} ${known.has(uuid) ? 'is' : 'is not'} on the server: ${action}`,
      JSON.stringify({ ...identifiers, ...fieldsOf(payload) }),
      ...joined.map(uuid => `with ${uuid}`),
    ].join(' '),
  )

type Fields = Record<string, unknown>
const fieldsOf = (payload: unknown) => (payload ?? {}) as Fields

/**
 * The store lays changes of one record that follow each other into the last of them. A page that crashes at that moment
 * does not hear of it.
 */
function wentWithLater(
  uuid: string,
  { noted }: SimulatedPerson,
  platform: ChaosPlatform,
  known: ReadonlySet<string>,
): boolean {
  const actions = [...noted.values()]
  const place = actions.findIndex(action => action.uuid === uuid)
  const lost = actions[place]
  return actions.slice(place + 1).some(later => {
    const isOfSameKind = later.action === lost?.action && isEqual(later.identifiers, lost.identifiers)
    if (!isOfSameKind || !known.has(later.uuid)) return false
    const sent = platform.writes.find(write => write.uuid?.startsWith(later.uuid))
    // What changed nothing left no trace.
    return !sent || Object.keys(fieldsOf(lost.payload)).every(name => name in fieldsOf(sent.payload))
  })
}

/** What two people write at the same moment stands side by side: "Title 7 / 16" is "Title 7" and "Title 16". */
function findTitles(text: string): string[] {
  const [first = '', ...others] = text.split(' / ')
  return [first, ...others.map(other => (/^\d+$/.test(other) ? first.replace(/\d+$/, other) : other))]
}

/** What was written to each field last, against what stands there and what people have written to it at all. */
async function findWrongValues(platform: ChaosPlatform, people: readonly SimulatedPerson[]): Promise<string[]> {
  const names = Object.values(platform.fields)
  /** What may stand there by now: an undo leaves a value alone that is not the one which it takes back. */
  const last = new Map<string, readonly unknown[]>()
  /** What another one had written at the same time. It stands beside the last value, and stays when that is taken back. */
  const beside = new Map<string, readonly unknown[]>()
  const note = (uuid: string | undefined, name: string, payload: unknown, value: unknown, seen: unknown) => {
    const key = `${uuid} ${name}`
    const isUndo = baseOf(payload as object).undoes !== undefined
    const before = last.get(key) ?? []
    const isSeen = (each: unknown) => isEqual(each ?? null, seen ?? null)
    const left = isUndo ? [...before, ...(beside.get(key) ?? [])].filter(each => !isSeen(each)) : []
    last.set(key, [...left, value])
    if (!isUndo) beside.set(key, seen === undefined || before.some(isSeen) ? [] : before)
  }
  const isOfMany = (payload: unknown) => fieldsOf(payload).listElementId === platform.elements.numberId
  for (const { identifiers, payload, changed } of platform.writes) {
    const { uuid } = identifiers as { uuid?: string }
    const { value } = fieldsOf(payload)
    const seen = baseOf(fieldsOf(payload)).values
    for (const name of names)
      if (name in fieldsOf(payload)) note(uuid, name, payload, fieldsOf(payload)[name], fieldsOf(seen)[name])
    if (isOfMany(payload))
      for (const { uuid } of changed) note(uuid, platform.fields.number, payload, value, fieldsOf(seen)[uuid])
  }
  const own = people.flatMap(({ noted }) => [...noted.values()])
  const isOwn = (uuid: string, name: string, value: unknown) =>
    people.some(({ untold }) => untold.includes(value)) ||
    own.some(
      ({ identifiers, payload }) =>
        ((identifiers as { uuid?: string }).uuid === uuid && isEqual(fieldsOf(payload)[name] ?? null, value)) ||
        (isOfMany(payload) && fieldsOf(payload).value === value),
    )
  const shown = await platform.show((people[0] as SimulatedPerson).token)
  return shown.flatMap(entry =>
    names.flatMap(name => {
      const key = `${entry.uuid} ${name}`
      const value = entry[name] ?? null
      const written = last.get(key) ?? []
      const parts = typeof value === 'string' ? findTitles(value) : [value]
      const isThere = parts.some(part => written.some(each => isEqual(part, each ?? null)))
      if (!last.has(key) || (isThere && parts.every(part => isOwn(entry.uuid, name, part)))) return []
      return [
        `${key}: ${JSON.stringify(value)}, but ${written.map(each => JSON.stringify(each)).join(' or ')} was written`,
        ...tellWrites(platform, entry.uuid, name),
      ]
    }),
  )
}

/** What the server has made of this value, change by change. */
const tellWrites = ({ writes }: ChaosPlatform, uuid: string, name: keyof ListEntry): string[] =>
  writes.flatMap(({ uuid: write, action, payload, changed }) => {
    const after = changed.findLast(entry => entry.uuid === uuid)
    const [value, by] = [after?.[name], after?.updated_by].map(each => JSON.stringify(each))
    return after ? [`  ${value} by ${by} after ${write}: ${action} ${JSON.stringify(payload)}`] : []
  })

async function compare(platform: ChaosPlatform, people: readonly SimulatedPerson[]): Promise<string[]> {
  const differences = people.map(async person => {
    // The last fault may hit this very look: then the next one tells.
    const found = await inTime(compareOne(platform, person)).catch(error => [String(error)])
    return found.map(difference => `${person.name}: ${difference}`)
  })
  return (await Promise.all(differences)).flat()
}

async function compareOne(platform: ChaosPlatform, person: SimulatedPerson): Promise<string[]> {
  const [{ entries, since }, shown] = await Promise.all([person.see(), platform.show(person.token)])
  const seen = new Map(entries.map(entry => [entry.uuid, entry]))
  /** What was archived before a copy began is no part of it. It must not stand there as live, though. */
  const isBeforeCopy = ({ uuid, deprecated_at }: ListEntry) =>
    deprecated_at && deprecated_at < since && (!seen.has(uuid) || seen.get(uuid)?.deprecated_at)
  const tooMany = entries
    .filter(({ uuid }) => !shown.some(entry => entry.uuid === uuid))
    .map(({ uuid }) => `only he sees ${uuid}`)
  return [
    ...shown.filter(entry => !isBeforeCopy(entry)).flatMap(entry => differencesOf(seen.get(entry.uuid), entry)),
    ...tooMany,
  ]
}

function differencesOf(seen: ListEntry | undefined, shown: ListEntry): string[] {
  if (!seen) return [`does not see ${shown.uuid}`]
  const names = [...new Set([...Object.keys(seen), ...Object.keys(shown)])] as (keyof ListEntry)[]
  return names
    .filter(name => !isEqual(seen[name] ?? null, shown[name] ?? null))
    .map(name => `${shown.uuid} ${name}: ${JSON.stringify(seen[name])} instead of ${JSON.stringify(shown[name])}`)
}
