/**
 * The settings of a view after a change. The nodes of a mind map, the pages of a form and the widgets of a dashboard are
 * changed piece by piece, since several people work on them at once. Of all others a change replaces those that it names,
 * or all.
 */
import { isEqual, isPlainObject, omit, omitBy, pick } from 'es-toolkit'
import { baseOf } from '#contract/base'
import { changeForm, leaveFormToOthers, repeatFormChange, undoOfFormChange } from '../forms/changes'
import type { FormChange } from '../forms/form-change'
import type { FormPage } from '../forms/pages'
import { readStoredPages } from '../forms/stored'
import { noteLeftAlone } from '../utils/left-alone'
import { changeWidgets, findSeenWidgets, undoOfWidgetChanges, type WidgetChanges } from './changed-widgets'
import {
  changeViewSettings,
  mapNodeSettings,
  type SettingsChange,
  settingsOfParts,
  undoOfViewChange,
} from './map-nodes'

type Settings = Readonly<Record<string, unknown>>
interface ViewChange extends SettingsChange {
  formChange?: object | undefined
  /** What the dashboard shows as long as no widgets are stored: these are changed then. */
  usualWidgets?: unknown[] | undefined
}
const pagesOf = (settings: Settings) => settings.pages as readonly FormPage[] | undefined
const namesPages = ({ settings }: ViewChange): boolean => settings !== undefined && 'pages' in settings

/** Of what others have set up anew since, an undo takes nothing back. */
function leaveToOthers(stored: Settings, change: ViewChange): ViewChange {
  const { undoes, values } = baseOf<{ settings?: Settings; formChange?: FormChange }>(change)
  const made = values?.settings
  if (!undoes) return change
  const isLeft = (held: unknown, made: unknown, name: string) =>
    isPlainObject(made) && !isEqual((held as Settings | undefined)?.[name] ?? null, made[name] ?? null)
  const areJoined = (name: unknown) => settingsOfParts.includes(name as (typeof settingsOfParts)[number])
  const changedSettings = change.changedSettings?.filter(
    name => areJoined(name) || !isLeft(stored, made, name as string),
  )
  const nodes = mapNodeSettings.flatMap(name =>
    change[name] ? [[name, omitBy(change[name], (_, uuid) => isLeft(stored[name], made?.[name], uuid))]] : [],
  )
  const formChange =
    change.formChange && values?.formChange
      ? leaveFormToOthers(readStoredPages(pagesOf(stored)), change.formChange as FormChange, values.formChange)
      : change.formChange
  return {
    ...change,
    ...(changedSettings && { changedSettings }),
    ...Object.fromEntries(nodes),
    ...(formChange && { formChange }),
  }
}

export function changeView(stored: Settings, change: ViewChange): Settings {
  const changed = applyChange(stored, leaveToOthers(stored, change))
  const { undoes, values } = baseOf(change)
  if (undoes && !isEqual(changed, applyChange(stored, { ...change, base: { values } }))) noteLeftAlone()
  return changed
}

function applyChange(stored: Settings, change: ViewChange): Settings {
  const { pages: changed, ...others } = changeViewSettings(stored, change)
  const { changedWidgets, usualWidgets, seenWidgets } = change
  const isUndo = baseOf(change).undoes !== undefined
  const settings = changedWidgets
    ? { ...others, widgets: changeWidgets(others.widgets ?? usualWidgets, changedWidgets, seenWidgets, { isUndo }) }
    : others
  const given = namesPages(change) ? (changed as readonly FormPage[] | undefined) : pagesOf(stored)
  const pages = change.formChange ? changeForm(readStoredPages(given), change.formChange as FormChange, isUndo) : given
  // Whose rights its mails go out with is for the server to say: no change brings that, and none takes it away.
  return { ...settings, ...pick(stored, ['mailsBy']), ...(pages && { pages }) }
}

/** Takes a change back, and nothing that others have done since. */
export function undoOfView(stored: Settings, change: ViewChange, named: object = {}): ViewChange {
  const changed = change.changedSettings as string[] | undefined
  const after = changeView(stored, change)
  const undo = undoOfViewChange(stored, change)
  const nodes = mapNodeSettings.flatMap(name => {
    const moved = undo[name] && Object.keys(undo[name])
    return moved
      ? [[name, Object.fromEntries(moved.map(uuid => [uuid, (after[name] as Settings)?.[uuid] ?? null]))]]
      : []
  })
  const made = { ...pick(after, changed ?? []), ...Object.fromEntries(nodes) }
  const formBefore = readStoredPages(stored.pages)
  const settings =
    undo.settings && (namesPages(change) ? { pages: [], ...undo.settings } : omit(undo.settings, ['pages' as never]))
  return {
    ...undo,
    base: {
      undoes: 'step',
      values: {
        ...named,
        ...((changed || nodes.length > 0) && { settings: made }),
        ...(change.formChange && { formChange: repeatFormChange(formBefore, change.formChange as FormChange) }),
      },
    },
    ...(settings && { settings }),
    ...(change.changedWidgets && {
      changedWidgets: undoOfWidgetChanges(stored.widgets ?? change.usualWidgets, change.changedWidgets),
      seenWidgets: findSeenWidgets(after.widgets, change.changedWidgets as WidgetChanges),
    }),
    ...(change.formChange && {
      formChange: undoOfFormChange(formBefore, change.formChange as FormChange),
    }),
  }
}
