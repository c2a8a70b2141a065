/*
 * Drives small note actions through a started server and checks that composed writes are all or
 * nothing, how a repeat is answered, and who hears of a change. The `beforeAll` step enters a
 * resource, actions, a route and a consequence into registries shared by the whole module, so it
 * has to run before any server starts. Each test then opens its own server and tables, and its
 * requests pass through 'POST notes' into the handlers in `written`. The changes these return feed
 * the consequence, which fills `torn` and tells viewers.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { actions as describeActions, resources as describeResources, requests, string, type } from '#contract/define'
import { type ActionCall, defineAction } from '../action'
import { defineConsequences } from '../consequences'
import { defineResource } from '../resource'
import type { Database } from '../runtime'
import { startServer } from '../testing'
import { actions, consequences } from './acting'
import { resources } from './records'
import { areaRoutes } from './requests'

/** An area as anybody would write it, except that the contract does not know its names. */
const named = (name: string) => name as never
/**
 * The letters are hexadecimal digits, so 'a' gives aaaaaaaa-0000-4000-8000-000000000000, which has
 * the form of a UUID.
 */
const [a, b, c] = ['a', 'b', 'c'].map(letter => `${letter.repeat(8)}-0000-4000-8000-000000000000`) as [
  string,
  string,
  string,
]
type Ask = (...given: unknown[]) => Promise<unknown>
interface Note {
  uuid: string
  text: string
  updated_at: string
}
const findNote = (database: Database, uuid: string) =>
  database.prepare('SELECT * FROM notes WHERE uuid = ?').get(uuid) as Note | undefined
type Call = Omit<ActionCall, 'identifiers' | 'payload' | 'act'> & {
  identifiers: Note
  payload: { notes: Note[] } & Note
  act(...given: unknown[]): Note
}

const written = {
  // `before` has to be read ahead of the write, and is undefined for a new note. Replacing deletes
  // the old row and inserts another, so a rewritten note moves behind the others.
  WRITE_NOTE({ database, identifiers: { uuid }, payload: { text }, now }: Call) {
    if (text === 'refused') throw new Error('refused')
    const before = findNote(database, uuid)
    const after = { uuid, text, updated_at: now }
    database.prepare('INSERT OR REPLACE INTO notes VALUES (?, ?, ?)').run(uuid, text, now)
    return { result: after, changes: [{ resource: 'NOTE', before, after }] }
  },
  // Its own list of changes is empty, since each inner `WRITE_NOTE` reports its own.
  WRITE_NOTES: ({ act, payload: { notes } }: Call) => ({
    result: { notes: notes.map(({ uuid, text }) => act('WRITE_NOTE', { uuid }, { text })) },
    changes: [],
  }),
  // The result is only the uuid, as there is no note left to answer with.
  TEAR_NOTE({ database, identifiers: { uuid } }: Call) {
    const before = findNote(database, uuid)
    database.prepare('DELETE FROM notes WHERE uuid = ?').run(uuid)
    return { result: { uuid }, changes: [{ resource: 'NOTE', before }] }
  },
  // Answers with a note that neither its identifiers nor its changes name, which is the case that
  // the second test expects to be refused.
  SHOW_OTHER_NOTE: ({ database }: Call) => ({ result: findNote(database, a), changes: [] }),
  MAKE_SECRET: () => ({ result: { secret: Math.random() }, changes: [] }),
}

beforeAll(() => {
  describeResources({ NOTE: { uuid: string } })
  resources.set(
    'NOTE',
    defineResource(named('NOTE'), {
      read: ({ database }, { uuid }: Note) => findNote(database, uuid) as never,
      viewers:
        () =>
        ({ user }) =>
          user?.username === 'jonas',
    }),
  )
  // Each action is described to the contract before it is defined. The uuid may be absent because
  // `WRITE_NOTES` and `MAKE_SECRET` are asked with empty identifiers.
  for (const [name, run] of Object.entries(written)) {
    describeActions({
      [name]: {
        resource: named('NOTE'),
        identifiers: { uuid: { type: ['string', 'absent'] } },
        anyPayload: type(),
        result: type(),
      },
    })
    // Only `MAKE_SECRET` is run again on a repeat. The others keep the default, which the first
    // test relies on.
    actions.set(
      name,
      defineAction(named(name), run as never, name === 'MAKE_SECRET' ? { onRepeat: 'run' } : {}) as never,
    )
  }
  requests({ 'POST notes': { isOpenToGuests: true, anyBody: type(), answer: type() } })
  // The body is the list of arguments: ['WRITE_NOTE', { uuid }, { text }] becomes the name, the
  // identifiers and the payload.
  Object.assign(areaRoutes, { 'POST notes': ({ act, body }: { act: Ask; body: unknown[] }) => act(...body) })
  consequences.push(
    defineConsequences({
      // A note written for the first time has no `before` and leaves no row in `torn`. Overwriting
      // and tearing both leave the old text there.
      record({ database, changes }) {
        for (const { before } of changes)
          if (before) database.prepare('INSERT INTO torn VALUES (?)').run((before as unknown as Note).text)
        return []
      },
      // It throws after telling, and still the tests expect their answers, and jonas his one
      // message.
      tell({ changes, tell }) {
        for (const _ of changes)
          tell.viewers(named('NOTE'), named(''), { messagetype: 'sync', modelName: 'entries', listIdentifier: 1 })
        throw new Error('Nobody hears of this')
      },
    }),
  )
})

// Others get the contract and its actions without these.
afterAll(() => void vi.resetModules())

async function openNotes() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = await startServer()
  const { database } = server.runtime
  database.exec('CREATE TABLE notes (uuid TEXT PRIMARY KEY, text TEXT, updated_at TEXT); CREATE TABLE torn (text TEXT)')
  // The first argument becomes the `actionUuid`, so asking twice with '1' is a repeat and not a
  // second action.
  const ask = (actionUuid: string, ...action: unknown[]) =>
    (server.signIn(undefined, { actionUuid }) as unknown as Ask)('POST notes', action)
  const texts = (table: string) =>
    database
      .prepare(`SELECT text FROM ${table}`)
      .all()
      .map(row => (row as Note).text)
  return { ...server, ask, texts }
}

test('an action made of others is all or nothing, its repeat answers with what is left, and what is recorded goes with it', async () => {
  const { ask, texts } = await openNotes()
  // Words are paired with a, b and c by position, so three are the most it can take.
  const notes = (...words: string[]) => ({ notes: words.map((text, index) => ({ uuid: [a, b, c][index], text })) })
  // 'one' was already written when 'refused' threw, so the empty table below shows that it was
  // undone. The thrown text must not reach the answer.
  expect(await ask('1', 'WRITE_NOTES', {}, notes('one', 'refused'))).toMatchObject({
    error: { code: 'S1', message: expect.not.stringContaining('refused') },
  })
  expect(texts('notes')).toEqual([])

  // The same `actionUuid` as the failed attempt: a failure doesn't count as done, so this one is
  // carried out.
  expect(await ask('1', 'WRITE_NOTES', {}, notes('one', 'two', 'three'))).toMatchObject(notes('one', 'two', 'three'))
  await ask('2', 'WRITE_NOTE', { uuid: a }, { text: 'new' })
  await ask('3', 'TEAR_NOTE', { uuid: b }, {})
  // Nothing is written again. The first note answers with its present text, the torn second is
  // left out, and the lengths must match, so exactly two remain.
  expect(await ask('1', 'WRITE_NOTES', {}, notes('one', 'two', 'three'))).toMatchObject({
    notes: [{ text: 'new' }, { text: 'three' }],
  })
  expect(await ask('3', 'TEAR_NOTE', { uuid: b }, {})).toEqual({ uuid: b })
  // 'new' comes last because its row was replaced. `torn` holds 'one' from the overwriting and
  // 'two' from the tearing, in that order.
  expect([texts('notes'), texts('torn')]).toEqual([
    ['three', 'new'],
    ['one', 'two'],
  ])
})

test('secrets are made anew, and a record that a repeat could not read anew is refused at once', async () => {
  const { ask } = await openNotes()
  expect(await ask('1', 'MAKE_SECRET', {}, {})).not.toEqual(await ask('1', 'MAKE_SECRET', {}, {}))
  await ask('2', 'WRITE_NOTE', { uuid: a }, { text: 'one' })
  // Refused the first time it is asked, not only when it is repeated.
  expect(await ask('3', 'SHOW_OTHER_NOTE', {}, {})).toMatchObject({ error: { code: 'S1' } })
})

test('a change is told to those who may see it, and guests may not make it', async () => {
  const { ask, listen, signIn, signInSample } = await openNotes()
  const mara = await listen()
  const jonas = await listen(signInSample('jonas'))
  await ask('1', 'WRITE_NOTE', { uuid: a }, { text: 'one' })
  // The message may arrive after the answer, hence the polling. Once jonas has heard it, the empty
  // list of mara means something.
  await expect.poll(() => jonas.heard).toHaveLength(1)
  expect(mara.heard).toEqual([])
  // The route is open to guests, so it is the action that refuses.
  const guest = signIn('') as unknown as Ask
  expect(await guest('POST notes', ['WRITE_NOTE', { uuid: a }, { text: 'two' }])).toMatchObject({
    error: { code: 'UNAUTHENTICATED' },
  })
})
