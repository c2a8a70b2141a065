/** The platform's own backgrounds, which everybody may choose. */
import type { Background } from '#contract/backgrounds'
import type { BodyOf } from '#contract/define'
import {
  type BackgroundResourceRole,
  type BackgroundTheme,
  type BackgroundType,
  backgroundStyles,
} from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import {
  addBackground,
  backgrounds,
  changeBackground,
  deleteBackground,
  isOfPlatform,
} from '../backgrounds/backgrounds'
import { findReadable } from '../files/rights'
import type { AnyCall } from '../routes'

type Input = BodyOf<'POST admin/backgrounds'>
type Step = AnyCall & { now: string }

function takePicture(step: Step, given: string | null | undefined, held: string | null): string | null {
  if (!given || given === held) return given ?? null
  const picture = findReadable(step, given)
  if (!picture.metadata) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
  return picture.shortId
}

function valuesOf(step: Step, given: Input, held?: Background): Omit<Background, 'id' | 'role' | 'userId' | 'listId'> {
  const resourceRole = (given.resourceRole || null) as BackgroundResourceRole | null
  // Each mode has one default.
  if (resourceRole)
    step.database.prepare('UPDATE backgrounds SET resourceRole = NULL WHERE resourceRole = ?').run(resourceRole)
  return {
    type: given.type as BackgroundType,
    theme: given.theme as BackgroundTheme,
    colorHex: given.colorHex || null,
    style: (given.style ?? backgroundStyles.COVER) as Background['style'],
    fileId: takePicture(step, given.fileId, held?.fileId ?? null),
    previewFileShortId: takePicture(step, given.previewFileShortId, held?.previewFileShortId ?? null),
    resourceRole,
  }
}

function getOfPlatform({ database }: AnyCall, id: number): Background {
  if (!isOfPlatform(database, id)) throw new TavrikError('NOT_FOUND')
  return backgrounds.get(database, id)
}

export const createTheme = (call: AnyCall, given: Input): Promise<Background> =>
  call.write(({ now }) => ({
    result: addBackground(
      { ...call, now },
      { ...valuesOf({ ...call, now }, given), role: null, userId: null, listId: null },
    ),
  }))

export const changeTheme = (call: AnyCall, id: number, given: Input): Promise<Background> =>
  call.write(({ now }) => {
    const held = getOfPlatform(call, id)
    return { result: changeBackground({ ...call, now }, id, valuesOf({ ...call, now }, given, held)) }
  })

export const deleteTheme = (call: AnyCall, id: number): Promise<void> =>
  call.write(({ now }) => {
    getOfPlatform(call, id)
    return { result: undefined, changes: deleteBackground({ ...call, now }, id) }
  })
