/** The changes that the server does not have yet, in words. */

import { isPlainObject } from 'es-toolkit'
import { type TextKey, text, writeWithName } from '#client/core'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'

/** It lacks nothing but a connection. Then the store sends it by itself. */
const waitsForConnection = ({ error }: QueuedAction, isOnline: boolean): boolean =>
  !isOnline && error ? TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE' : false

/** Nothing for one that failed: its error says more. */
export function findStatus(
  action: QueuedAction,
  queue: readonly QueuedAction[],
  isOnline: boolean,
): TextKey | undefined {
  if (action.transactionId) return 'TRANSACTION_IS_PENDING'
  if (waitsForConnection(action, isOnline)) return 'QUEUED'
  if (action.error) return undefined
  const next = queue.find(({ priority = 0, error }) => priority === (action.priority ?? 0) && !error)
  return isOnline && next === action ? 'SYNCHRONIZING' : 'QUEUED'
}

/** Of those that an action’s name holds, the first here is what it is about. */
const subjects =
  /COMMENT|FILE|IMAGE|VIEW|FILTER|ELEMENT|ACCESS|REMINDER|SETTINGS|BACKGROUND|CURRENT_USER|ENTRIES|ENTRY|WORKSPACE|DOCUMENT|CATEGORIES|LIST|TAG/g
const verbs = /^(CREATE|DEPRECATE|RESTORE|DELETE|MOVE|REORDER|SORT|UPLOAD)/

/** "Entry changed". */
export function nameChange({ action }: { action: string }): string {
  // That it repeats is a change of an entry, and so are its dates.
  const name = action.replace(/.*RECURRENCE_RULE.*/, 'UPDATE_ENTRY').replace(/^ADJUST_DATES.*/, 'UPDATE_ENTRIES')
  const named: readonly string[] = name.match(subjects) ?? []
  const subject = subjects.source.split('|').find(each => named.includes(each)) ?? 'other'
  return text('QUEUE.CHANGE', { subject, verb: verbs.exec(name)?.[0] ?? 'other' })
}

const isTyped = (key: string, value: unknown) =>
  /(^name|^fullname|^message|^text|_text|_link|_number)$/.test(key) && ['string', 'number'].includes(typeof value)
const readTyped = (typed: unknown) => (isMarkup(String(typed)) ? withoutMarkup(String(typed)) : String(typed))

type TypedChange = Pick<QueuedAction, 'payload' | 'about'>

/** What was there before, and what says again what other values say. */
const isOfOthers = (key: string) => ['base', 'seen'].includes(key) || key.endsWith('_sort')
/** A number says little by itself, and stands there with its field, in the user's notation. */
const isWritten = (key: string, about: TypedChange['about']) =>
  about?.fields.some(({ uuid, value }) => value !== undefined && key === `${uuid}_number`) ?? false
function collectTyped(value: unknown, about: TypedChange['about']): string[] {
  if (Array.isArray(value)) return value.flatMap(each => collectTyped(each, about))
  if (!isPlainObject(value)) return []
  return Object.entries(value).flatMap(([key, each]) => {
    if (isOfOthers(key)) return []
    if (!isTyped(key, each)) return collectTyped(each, about)
    return isWritten(key, about) ? [] : readTyped(each)
  })
}

const findChosen = ({ about }: TypedChange) =>
  (about?.fields ?? []).flatMap(({ name, value }) => (value ? writeWithName(name, value) : []))

/** Pasted rows are made together, so they are refused and dropped together. */
const findRows = ({ payload }: TypedChange): string[] =>
  ((payload as { entries?: readonly object[] } | undefined)?.entries ?? [])
    .map(entry => collectTyped(entry, undefined).join(' · '))
    .filter(Boolean)

/** What the person typed, by which they know the change, or else chose. */
export function findTyped(action: TypedChange): string {
  const typed = Object.entries(action.payload ?? {}).find(
    ([key, value]) => isTyped(key, value) && !isWritten(key, action.about),
  )?.[1]
  return typed === undefined ? [...findRows(action), ...findChosen(action)].join('\n') : readTyped(typed)
}

/** What a file is called, where it is one that waits. */
export const findFileName = ({ payload }: Pick<QueuedAction, 'payload'>): string | undefined => {
  const { file } = (payload ?? {}) as { file?: unknown }
  return file instanceof File ? file.name : undefined
}

/** All that would be lost with a change of an entry. */
export const findAllTyped = (action: TypedChange): string =>
  action.about ? [...collectTyped(action.payload, action.about), ...findChosen(action)].join('\n') : findTyped(action)

/** The store keeps secrets out of the queue, so none stands in here. */
export function writeSupportMail({
  app,
  queue,
  connection,
  fullname,
}: {
  app: string
  queue: readonly object[]
  connection: object
  fullname: string
}) {
  const body = [
    'Dear Tavrik Support Team,',
    `I am experiencing an issue with unsychronized changes in ${app}.`,
    '=== Please describe your issue below ===\n',
    `These are all the changes that are not synchronized, yet:\n${JSON.stringify(queue, null, 2)}`,
    `Connection:\n${JSON.stringify(connection, null, 2)}`,
    `Cheers,\n${fullname}`,
  ]
  return { subject: `Unsynchronized Changes in ${app}`, body: body.join('\n\n') }
}
