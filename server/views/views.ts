/** What is done to views, on whichever shelf they lie. */
import { isEqual, omit, pick } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { PayloadOf, Resources } from '#contract/define'
import type { Renamed } from '#contract/lists'
import type { SavedView } from '#contract/views'
import { findApp } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import type { FormSettings } from '#shared/forms/pages'
import { arePages, withKeys } from '#shared/forms/stored'
import { mergeValues } from '#shared/utils/merge'
import { changeView } from '#shared/views/change-view'
import { maxWidgets } from '#shared/views/changed-widgets'
import { moveView, type ViewMove } from '#shared/views/order'
import { viewTypes } from '#shared/views/view-types'
import { seesSomeOnly } from '../entries/visible-list'
import { withReplacedName } from '../lists/replaced-name'
import { findRight, listTarget, type ReadContext, type WriteContext } from '../rights/rights'
import {
  change,
  findNextPlace,
  findSeen,
  getOne,
  getToChange,
  put,
  requireMay,
  type ShelfAddress,
  type ShelfResult,
  write,
} from './shelves'
import { nameView } from './view-names'

export type ViewResource = 'VIEW' | 'WORKSPACE_VIEW' | 'USER_VIEW'
type Input = PayloadOf<'UPDATE_LIST_VIEW'>
type NewView = Input & { type: number; ownerAppType?: string | null }

/** A name of blanks is none. */
const valuesOf = ({ name, description, settings, isPublic }: Input) => ({
  name: name?.trim() || undefined,
  description,
  settings,
  isPublic,
})

/** The settings to store. Guests fill in what stands there. */
export function takeForm<Settings extends FormSettings>(type: number, settings: Settings): Settings {
  if (type !== viewTypes.FORM || settings.pages == null) return settings
  if (!arePages(settings.pages)) throw new TavrikError('API_VALIDATION_FAILED', 'settings.pages are no pages of a form')
  return { ...settings, pages: withKeys(settings.pages) }
}

const ofMails = ['confirmationEmail', 'confirmationEmailTemplate'] as const
/**
 * Mails about a form hold all that somebody has entered: who gets them is not for those to say from whom some entries or
 * fields are hidden.
 */
export function requireReadScopeToMail(
  from: ReadContext,
  listId: number,
  settings: FormSettings | undefined,
  before: FormSettings = {},
): void {
  const right = findRight(from, listTarget(listId))
  const isKept = right && (seesSomeOnly(right) || right.elementRestrictions)
  if (isKept && !isEqual(pick(settings ?? {}, ofMails), pick(before, ofMails)))
    throw new TavrikError('FORBIDDEN', 'Only who sees all of the list decides on mails about its forms')
}

/** Behind the others. Asks for no right. */
export function putView<Name extends ViewResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  view: NewView & Pick<SavedView, 'uuid' | 'userId'>,
): ShelfResult<Name> {
  const { uuid, type, userId = writing.caller.user?.id } = view
  const { name = nameView(type, writing.caller.user), description, settings = {}, isPublic = false } = valuesOf(view)
  const sortOrder = findNextPlace(writing.database, place)
  const ownerAppType =
    place.shelf.resource === 'USER_VIEW' && findApp(view.ownerAppType ?? '') ? view.ownerAppType : undefined
  return put(writing, place, {
    uuid,
    type,
    userId,
    ownerAppType,
    name,
    description,
    settings,
    isPublic,
    sortOrder,
  } as SavedView as Partial<Resources[Name]>)
}

export function createView<Name extends ViewResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  uuid: string,
  view: NewView,
): ShelfResult<Name> {
  requireMay(writing, place, 'create')
  if (!uuid) throw new TavrikError('API_VALIDATION_FAILED', 'A new view needs a uuid')
  return putView(writing, place, { ...view, uuid, userId: writing.caller.user?.id })
}

/** Settings that a change does not name stay as others have saved them. `finish`: throws where they cannot be stored. */
export function updateView<Name extends ViewResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  uuid: string,
  given: Input,
  finish: (settings: SavedView['settings']) => SavedView['settings'] = settings => settings,
): ShelfResult<Name> & { result: Renamed } {
  const view = getToChange(writing, place, uuid)
  const values = mergeValues<Partial<SavedView>>(view, omit(valuesOf(given), ['settings']), baseOf(given))
  const { settings, changedWidgets, nodePositions, branchColors, formChange } = given
  if (settings || changedWidgets || nodePositions || branchColors || formChange) {
    const changed = changeView(view.settings, given)
    if (changedWidgets && (changed.widgets as unknown[]).length > maxWidgets)
      throw new TavrikError('API_VALIDATION_FAILED', `A dashboard has at most ${maxWidgets} widgets`)
    values.settings = finish(changed)
  }
  return withReplacedName(given, view, change(writing, place, uuid, values as Partial<Resources[Name]>))
}

/** In a list the public views have an order of their own, and so have each person's private ones. */
export function reorderViews<Name extends ViewResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  move: ViewMove,
) {
  requireMay(writing, place, 'reorder')
  const moved = getOne(writing, place, move.toSortUuid)
  const group = findSeen(writing, place).filter(
    ({ isPublic }) => place.shelf.resource !== 'VIEW' || isPublic === moved.isPublic,
  )
  const changes = moveView(group, move).flatMap(({ uuid, sortOrder }) => {
    const before = group.find(view => view.uuid === uuid) as Resources[Name]
    return write(writing, place.shelf, before, { sortOrder } as Partial<Resources[Name]>).changes
  })
  return { result: findSeen(writing, place), changes }
}
