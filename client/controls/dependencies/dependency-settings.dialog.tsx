import './dependency-settings.css'
import { isEqual } from 'es-toolkit'
import { getEntryDisplayString, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Icon,
  iconOf,
  NumberInput,
  selectDialog,
  TextField,
  withWholeInput,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type DependencyType, dependencyTypes } from '#shared/constants/data-model/fields'
import { splitDurationString } from '#shared/dates/durations'
import { buildDurationString, DURATION_UNITS, type DurationUnitOption, nameOfUnit } from '../date/duration-texts'
import { linksFor, readValue } from '../field-view'
import { followPermission } from '../permission'

export interface DependencySettingsInput {
  list: List
  listElement: ListElement
  /** The entry that waits. */
  sourceListEntry: ListEntry
  targetListEntry: ListEntry
}

const types = Object.values(dependencyTypes)
type Type = (typeof types)[number]
const { DAY, WEEK, YEAR } = DURATION_UNITS
const units: readonly DurationUnitOption[] = [DAY, WEEK, YEAR]
const kinds = [
  { id: 'lag', title: 'DEPENDENCIES.LAG', sign: 1 },
  { id: 'lead', title: 'DEPENDENCIES.LEAD', sign: -1 },
] as const

/** How one entry waits for another: which end for which, with how much time between them, and why. */
export const DependencySettingsDialog = withWholeInput(
  defineDialog<{ given: DependencySettingsInput }, null>(
    'DependencySettingsDialog',
    { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
    ({ given$ }, scope, $dialog) => {
      const { list, listElement, sourceListEntry, targetListEntry } = peek(given$)
      const { dispatch, entry } = scope.service('TavrikStore')
      const dialogs = scope.service('TavrikUiDialogService')
      const canUpdate$ = followPermission(scope, list, 'updateListEntries')
      const tags = readValue(sourceListEntry, listElement, 'tags') ?? {}
      const tag = tags[targetListEntry.uuid] ?? {}
      const [number = 0, unitName] = splitDurationString(tag.lag) ?? []

      const type$ = ObservableValue<Type>(dependencyTypes[tag.type as DependencyType] ?? dependencyTypes.sf)
      const text$ = ObservableValue(tag.text ?? '')
      const number$ = ObservableValue<number | null>(Math.abs(number))
      const unit$ = ObservableValue<DurationUnitOption>(units.find(({ value }) => value === unitName) ?? DAY)
      const kind$ = ObservableValue<(typeof kinds)[number]>(kinds[number < 0 ? 1 : 0])
      const isLagTouched$ = ObservableValue(false)
      const accessor = entry({ listId: sourceListEntry.listId, uuid: sourceListEntry.uuid })

      /** A length in months stays what it is until it is changed: the units here would make days of it. */
      const readLag = () => {
        if (tag.lag && !peek(isLagTouched$)) return tag.lag
        const signed = Math.abs(peek(number$) ?? 0) * peek(kind$).sign
        return buildDurationString(signed || 0, peek(unit$).value)
      }
      $dialog.onSubmit(async resolve => {
        if (!peek(canUpdate$)) return $dialog.cancel()
        const changed = { ...tag, type: peek(type$).type, text: peek(text$), lag: readLag() }
        const next = { ...tags, [targetListEntry.uuid]: changed }
        if (!isEqual(next, tags))
          await dispatch(accessor.update(linksFor(sourceListEntry, listElement, { tags: next })))
        return resolve(null)
      })
      let isRemoving = false
      async function remove(): Promise<void> {
        if (isRemoving) return
        isRemoving = true
        const references = (readValue(sourceListEntry, listElement, 'references') ?? []).filter(
          uuid => uuid !== targetListEntry.uuid,
        )
        await dispatch(accessor.update(linksFor(sourceListEntry, listElement, { references }))).catch(() => {})
        void $dialog.cancel()
      }

      const chooseType = () =>
        selectDialog(
          dialogs,
          {
            options: types,
            key: 'type',
            getTitleForOption: ({ titleTranslateId }: Type) => text(titleTranslateId),
            getSubTitleForOption: ({ explanationTranslateId }: Type) => text(explanationTranslateId),
            getIconClassNamesForOption: ({ iconClassNames }: Type) => iconClassNames,
            initialOption: peek(type$),
            title: text('DEPENDENCIES.TYPE'),
          },
          { mode: 'dropdown' },
        )
      const chooseUnit = () =>
        selectDialog(
          dialogs,
          {
            options: units,
            key: 'value',
            getTitleForOption: (unit: DurationUnitOption) => nameOfUnit(unit, peek(number$) ?? 0),
            initialOption: peek(unit$),
            title: text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER'),
          },
          { mode: 'dropdown' },
        )
      const chooseKind = () =>
        selectDialog(
          dialogs,
          {
            options: kinds,
            key: 'id',
            getTitleForOption: ({ title }: (typeof kinds)[number]) => text(title),
            initialOption: peek(kind$),
            title: text('DEPENDENCIES.LAG'),
          },
          { mode: 'dropdown' },
        )
      const touchLag = () => isLagTouched$.setValue(true)
      return () => {
        const type = type$.getValue()
        const canUpdate = canUpdate$.getValue()
        return (
          <>
            <DialogHeader title={text('DEPENDENCIES.TITLE')} submit={canUpdate && text('BUTTONS.SAVE')} />
            <DialogContent class="tavrik-dependency-settings">
              <p class="ui-secondary" dir="auto">
                {getEntryDisplayString(targetListEntry, list)} → {getEntryDisplayString(sourceListEntry, list)}
              </p>
              <DialogToggle opens={chooseType} isDisabled={!canUpdate} onResult={chosen => type$.setValue(chosen)}>
                <Button size="l" disabled={!canUpdate}>
                  <Icon name={iconOf(type.iconClassNames) ?? 'git-branch'} />
                  {text(type.titleTranslateId)}
                </Button>
              </DialogToggle>
              <p class="ui-muted">{text(type.explanationTranslateId)}</p>
              <div class="tavrik-dependency-settings__lag">
                <NumberInput
                  value$={number$}
                  min={0}
                  label={text('DEPENDENCIES.LAG')}
                  isDisabled={!canUpdate}
                  onChange={touchLag}
                />
                <DialogToggle
                  opens={chooseUnit}
                  isDisabled={!canUpdate}
                  onResult={unit => {
                    touchLag()
                    unit$.setValue(unit)
                  }}
                >
                  <Button size="l" disabled={!canUpdate}>
                    {nameOfUnit(unit$.getValue(), number$.getValue() ?? 0)}
                  </Button>
                </DialogToggle>
                <DialogToggle
                  opens={chooseKind}
                  isDisabled={!canUpdate}
                  onResult={kind => {
                    touchLag()
                    kind$.setValue(kind)
                  }}
                >
                  <Button size="l" disabled={!canUpdate}>
                    {text(kind$.getValue().title)}
                  </Button>
                </DialogToggle>
              </div>
              <TextField label={text('DEPENDENCIES.NOTE')} value$={text$} isDisabled={!canUpdate} />
              {canUpdate && (
                <Button kind="quiet-danger" icon="unlink" onPress={() => void remove()}>
                  {text('DEPENDENCIES.REMOVE')}
                </Button>
              )}
            </DialogContent>
          </>
        )
      }
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    DependencySettingsDialog: typeof DependencySettingsDialog
  }
}
