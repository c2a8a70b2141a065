/** Whose backgrounds there are, and who may see and change them. */
import type { Background } from '#contract/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import type { ResourceChange } from '../action'
import { table } from '../core/table'
import { openHolding } from '../files/holds'
import { changeList } from '../lists/changing'
import { findRecords } from '../lists/records'
import { findRight, listTarget, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

export const backgrounds = table<Background>('backgrounds')

function notePictures(writing: WriteContext, background: Background): Background {
  const holding = openHolding(writing)
  for (const part of ['fileId', 'previewFileShortId'] as const)
    holding.note({
      holder: 'backgrounds',
      holderId: background.id,
      part,
      names: background[part] ? [background[part]] : [],
    })
  holding.settle()
  return background
}
export const addBackground = (writing: WriteContext, values: Omit<Background, 'id'>): Background =>
  notePictures(writing, backgrounds.add(writing.database, values))
export const changeBackground = (writing: WriteContext, id: number, values: Partial<Background>): Background =>
  notePictures(writing, backgrounds.change(writing.database, id, values))

/** Whoever has chosen it goes back to the usual one. */
export function deleteBackground(writing: WriteContext, id: number): ResourceChange[] {
  writing.database.prepare('DELETE FROM backgrounds WHERE id = ?').run(id)
  return findRecords(writing.database, 'lists', 'backgroundId = ?', id).flatMap(
    list => changeList(writing, list.id, { backgroundId: null }).changes,
  )
}

const ofPlatform = 'userId IS NULL AND listId IS NULL'

export const readPlatformBackgrounds = (database: Database): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} ORDER BY id`)
export const readBackgroundsOfUser = (database: Database, userId: number): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} OR userId = ? ORDER BY id`, userId)
export const readBackgroundsOfList = (database: Database, listId: number): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} OR listId = ? ORDER BY id`, listId)
export const isOfPlatform = (database: Database, id: number): boolean =>
  backgrounds.findAll(database, `id = ? AND ${ofPlatform}`, id).length > 0

export function findSeenBackground(from: ReadContext, id: number): Background | undefined {
  const background = backgrounds.find(from.database, id)
  const { userId, listId } = background ?? {}
  const isSeen = listId ? findRight(from, listTarget(listId)) : !userId || userId === from.caller.user?.id
  return isSeen ? background : undefined
}
export function getSeenBackground(from: ReadContext, id: number): Background {
  const background = findSeenBackground(from, id)
  if (!background) throw new TavrikError('NOT_FOUND')
  return background
}

export function getChangeableBackground(from: ReadContext, id: number): Background {
  const background = getSeenBackground(from, id)
  if (background.listId) requireRight(from, listTarget(background.listId), 'updateList')
  else if (!background.userId) throw new TavrikError('FORBIDDEN')
  return background
}
