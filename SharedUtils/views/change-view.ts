/**
 * The settings of a view after a change. The nodes of a mind map, the pages of a form and the widgets of a dashboard are
 * changed piece by piece, since several people work on them at once. Of all others a change replaces those that it names,
 * or all.
 */
import { omit, pick } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { changeForm, undoOfFormChange } from '../forms/changes'
import type { FormChange } from '../forms/form-change'
import type { FormPage } from '../forms/pages'
import { readStoredPages } from '../forms/stored'
import { isLeftToOthers } from '../utils/merge'
import { changeWidgets, findSeenWidgets, undoOfWidgetChanges, type WidgetChanges } from './changed-widgets'
import { changeViewSettings, undoOfViewChange } from './map-nodes'

type Settings = Readonly<Record<string, unknown>>
interface ViewChange extends Based {
  settings?: object | undefined
  changedSettings?: unknown[] | undefined
  nodePositions?: object | undefined
  branchColors?: object | undefined
  formChange?: object | undefined
  changedWidgets?: object | undefined
  /** What the dashboard shows as long as no widgets are stored: these are changed then. */
  usualWidgets?: unknown[] | undefined
  /** The changed ones as their user saw them. */
  seenWidgets?: unknown[] | undefined
}
const pagesOf = (settings: Settings) => settings.pages as readonly FormPage[] | undefined
const namesPages = ({ settings }: ViewChange): boolean => settings !== undefined && 'pages' in settings

/** Of what others have set up anew since, an undo takes nothing back. */
function leaveToOthers(stored: Settings, change: ViewChange): ViewChange {
  const { undoes, values } = baseOf<{ settings?: Settings }>(change)
  const made = values?.settings
  const isLeft = (name: string) =>
    made !== undefined && isLeftToOthers(stored, { base: { undoes, values: { [name]: made[name] } } })
  const changedSettings = change.changedSettings?.filter(name => !isLeft(name as string))
  return changedSettings ? { ...change, changedSettings } : change
}

export function changeView(stored: Settings, wanted: ViewChange): Settings {
  const change = leaveToOthers(stored, wanted)
  const { pages: changed, ...others } = changeViewSettings(stored, change)
  const { changedWidgets, usualWidgets, seenWidgets } = change
  const settings = changedWidgets
    ? { ...others, widgets: changeWidgets(others.widgets ?? usualWidgets, changedWidgets, seenWidgets) }
    : others
  const given = namesPages(change) ? (changed as readonly FormPage[] | undefined) : pagesOf(stored)
  const pages = change.formChange ? changeForm(readStoredPages(given), change.formChange as FormChange) : given
  return pages ? { ...settings, pages } : settings
}

/** Takes a change back, and nothing that others have done since. */
export function undoOfView(stored: Settings, change: ViewChange, named: object = {}): ViewChange {
  const changed = change.changedSettings as string[] | undefined
  const made = changed && { settings: pick(changeView(stored, change), changed) }
  const undo = undoOfViewChange(stored, change)
  const settings =
    undo.settings && (namesPages(change) ? { pages: [], ...undo.settings } : omit(undo.settings, ['pages' as never]))
  return {
    ...undo,
    base: { undoes: 'step', values: { ...named, ...made } },
    ...(settings && { settings }),
    ...(change.changedWidgets && {
      changedWidgets: undoOfWidgetChanges(stored.widgets ?? change.usualWidgets, change.changedWidgets),
      seenWidgets: findSeenWidgets(changeView(stored, change).widgets, change.changedWidgets as WidgetChanges),
    }),
    ...(change.formChange && {
      formChange: undoOfFormChange(readStoredPages(stored.pages), change.formChange as FormChange),
    }),
  }
}
