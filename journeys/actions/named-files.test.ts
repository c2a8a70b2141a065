/** Each action gets to write the address of a file wherever it takes a text or settings. */
import '#contract/all'
import { isPlainObject } from 'es-toolkit'
import { expect, test } from 'vitest'
import { checkAction } from '#contract/check'
import { type ActionDescription, type ActionName, type ActionObject, findAction } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Case, Cases } from './cases'
import { type ActionWorld, openWorld } from './world'

const cases = Object.assign(
  {},
  ...Object.values(import.meta.glob<Cases>('./*.cases.ts', { eager: true, import: 'default' })),
) as Record<ActionName, Case>

/** These hold none: what they name is shown as plain words, or is history, which keeps nothing open. */
const plain = ['files', 'groups', 'organizations']
const isHistory = (table: string, { type }: Record<string, unknown>) =>
  table === 'activities' && type !== activityTypes.TYPE.COMMENT
/** What an automation writes holds the file where that stands. */
const written = ['automations']

const isAllowed = (action: object) => {
  try {
    return Boolean(checkAction(action as ActionObject))
  } catch {
    return false
  }
}

/** Names are shown as plain words, and so is what formulas work out. */
const isNoText = /name|formula|icon|emoji|role|uuid|id$|type$|password|token/i

/** The values with which a payload can name the file. */
function findPlaces({ action, identifiers, payload }: ActionObject, words: string): object[] {
  const given = (payload ?? {}) as Record<string, unknown>
  if (action === 'UPDATE_CURRENT_USER_SETTINGS') return [{ projectsDashboardWidgets: [{ settings: { text: words } }] }]
  const { payload: described = {} } = findAction(action) as ActionDescription
  const isText = (key: string) => !(key in described) && typeof given[key] === 'string' && !isNoText.test(key)
  const texts = Object.keys(given).filter(isText)
  const free = Object.entries(described).flatMap(([key, { isAnyJson, type }]): object[] => {
    if (isNoText.test(key) || !(isAnyJson || [type].flat().includes('string'))) return []
    return [{ [key]: isAnyJson ? { ...(isPlainObject(given[key]) ? (given[key] as object) : {}), words } : words }]
  })
  return [...texts.map(key => ({ [key]: words })), ...free].filter(value =>
    isAllowed({ action, identifiers, payload: { ...given, ...value } }),
  )
}

/** The tables whose rows name the file, by whether they hold it. */
function findNaming({ runtime: { database } }: ActionWorld, { id, shortId }: StoredFile): [string, boolean][] {
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all() as { name: string }[]
  const find = database.prepare('SELECT 1 FROM fileHolds WHERE fileId = ? AND holder = ? AND holderId = ?')
  return tables
    .filter(({ name }) => ![...plain, ...written].includes(name))
    .flatMap(({ name }) =>
      database
        .prepare(`SELECT * FROM "${name}"`)
        .all()
        .filter(row => !isHistory(name, row) && JSON.stringify(row).includes(shortId))
        .map(row => [name, find.get(id, name, Number(row.id)) !== undefined] as [string, boolean]),
    )
}

test('whatever shows a text that names a file holds it', async () => {
  const holding = new Set<string>()
  const loose = new Set<string>()
  for (const [name, given] of Object.entries(cases) as [ActionName, Case][]) {
    const begin = async () => {
      const world = await openWorld()
      const file = await world.upload<StoredFile>('files', new File(['Plan'], 'plan.txt'))
      const { identifiers, payload } = await given.prepare(world)
      const action = { action: name, identifiers, payload } as ActionObject
      return { world, file, action, places: findPlaces(action, `/api/v1/files/${file.shortId}`) }
    }
    const isWritten = async ({ world, file, action }: Awaited<ReturnType<typeof begin>>, values: object) => {
      const payload = { ...(action.payload as unknown as object), ...values }
      const isDone = await world.act(name, action.identifiers, payload as never).then(
        () => true,
        () => false,
      )
      for (const [table, isHeld] of findNaming(world, file))
        if (isHeld) holding.add(table)
        else loose.add(`${table}, by ${name}`)
      return isDone
    }
    const first = await begin()
    // Where the action refuses one of them, each is tried alone.
    if (first.places.length && !(await isWritten(first, Object.assign({}, ...first.places))))
      for (const place of first.places.keys()) {
        const next = await begin()
        await isWritten(next, next.places[place] ?? {})
      }
  }
  expect([...loose]).toEqual([])
  expect([...holding].sort()).toEqual([
    'activities',
    'elements',
    'entries',
    'listViews',
    'lists',
    'userViews',
    'users',
    'workspaceViews',
    'workspaces',
  ])
})
