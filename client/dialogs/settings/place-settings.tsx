/** What the settings of lists and of workspaces have in common. */
import { type Scope, text } from '#client/core'
import { ListRow, SavedTextRow, selectDialog } from '#client/ui'
import type { apps } from '#shared/apps/apps'
import { belowItsRow, PlaceRow } from '../place-row'

interface WordRowsProps {
  place: { name: string; description?: string | null }
  /** For whoever only reads it. */
  shownName?: string
  canUpdate: boolean
  /** `base` says what its author had seen. */
  update(words: { name?: string; description?: string; base: { values: object } }): Promise<unknown>
}

/** What it is called and what it is for. */
export function WordRows({ place, shownName = place.name, canUpdate, update }: WordRowsProps) {
  if (!canUpdate)
    return (
      <>
        <PlaceRow title={text('PLACES.NAME')} place={shownName} />
        {place.description && <ListRow subTitle={place.description} />}
      </>
    )
  return (
    <>
      <SavedTextRow
        label={text('PLACES.NAME')}
        value={place.name}
        check={typed => (typed.trim() ? undefined : text('PLACES.NAME_MISSING'))}
        onSave={(name, seen) => update({ name, base: { values: { name: seen } } })}
      />
      <SavedTextRow
        label={text('LIST_SETTINGS_DIALOG.DESCRIPTION')}
        value={place.description ?? ''}
        isMultiline
        onSave={(description, seen) => update({ description, base: { values: { description: seen } } })}
      />
    </>
  )
}

export type App = (typeof apps)[keyof typeof apps]

/** The app that it is to belong to from now on. */
export function pickApp(scope: Scope, targets: readonly App[]) {
  const logic = scope.service('SharedAppLogic')
  return selectDialog(
    scope.service('TavrikUiDialogService'),
    {
      title: text('APPS'),
      options: targets,
      key: 'type',
      getTitleForOption: ({ type }) => logic.getAppShortName(type),
      getIconClassNamesForOption: ({ type }) => logic.getAppIconClassNames(type),
    },
    belowItsRow,
  )
}
