/** Whose backgrounds there are, and who may see and change them. */
import type { Background } from '#contract/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import { table } from '../core/table'
import { findRight, listTarget, type ReadContext, requireRight } from '../rights/rights'
import type { Database } from '../runtime'

export const backgrounds = table<Background>('backgrounds')

const ofPlatform = 'userId IS NULL AND listId IS NULL'

export const readPlatformBackgrounds = (database: Database): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} ORDER BY id`)
export const readBackgroundsOfUser = (database: Database, userId: number): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} OR userId = ? ORDER BY id`, userId)
export const readBackgroundsOfList = (database: Database, listId: number): Background[] =>
  backgrounds.findAll(database, `${ofPlatform} OR listId = ? ORDER BY id`, listId)
export const isOfPlatform = (database: Database, id: number): boolean =>
  backgrounds.findAll(database, `id = ? AND ${ofPlatform}`, id).length > 0

export function getSeenBackground(from: ReadContext, id: number): Background {
  const background = backgrounds.get(from.database, id)
  const { userId, listId } = background
  const isSeen = listId ? findRight(from, listTarget(listId)) : !userId || userId === from.caller.user?.id
  if (!isSeen) throw new TavrikError('NOT_FOUND')
  return background
}

export function getChangeableBackground(from: ReadContext, id: number): Background {
  const background = getSeenBackground(from, id)
  if (background.listId) requireRight(from, listTarget(background.listId), 'updateList')
  else if (!background.userId) throw new TavrikError('FORBIDDEN')
  return background
}
