import { followEntries, isReadable } from '#client/controls'
import { component, getEntryDisplayString, peek, text } from '#client/core'
import { Button, Checkbox, DialogToggle } from '#client/ui'
import type { EntryValueTypes, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { buildConstantExpression, buildDependenciesElementValueExpression } from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import { type ValueEditorProps, ValueFrame } from './value-frame'

type Tags = NonNullable<EntryValueTypes['tags']>

/** The entries for which the changed one waits, how it waits for each, and whether it marks a date. */
export const DependenciesValueEditor = component<ValueEditorProps>(
  'tavrikAutomationDependenciesElementValueEditor',
  ({ element$, expression$, onUpdate, onRemove }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const read = <Value,>(operand: string) => constantOf(expression$.getValue()?.[operand]) as Value | undefined
    const uuids$ = scope.DistinctObservableValue(() => read<string[]>('references') ?? [])
    const listId$ = scope.ComputedObservableValue((): number | undefined => element$.getValue().listId)
    const { entries$ } = followEntries(scope, { listId$, uuids$ })
    const getList = () => allListsById$.getValue()[element$.getValue().listId] as List | undefined

    function set(changes: { references?: readonly string[]; tags?: Tags; milestone?: boolean }): void {
      const { references, tags, milestone } = (peek(expression$) ?? {}) as Partial<Record<string, ExpressionNode>>
      const changed = Object.fromEntries(
        Object.entries(changes).map(([operand, value]) => [operand, buildConstantExpression(value)]),
      )
      onUpdate(buildDependenciesElementValueExpression({ references, tags, milestone, ...changed }))
    }
    const add = ({ uuid }: ListEntry) => {
      if (!peek(uuids$).includes(uuid)) set({ references: [...peek(uuids$), uuid] })
    }
    const pick = () => {
      const childList = getList()
      return childList
        ? dialogs.createDialog(
            'SelectReferenceDialog',
            { childList, chosenUUIDs: peek(uuids$), allowCreation: false },
            { mode: 'dropdown' },
          )
        : null
    }
    const editTag = (uuid: string) => () =>
      dialogs.createDialog(
        'AutomationDependencyTagSettingsDialog',
        { tag: read<Tags>('tags')?.[uuid] },
        { mode: 'dropdown' },
      )

    return () => (
      <ValueFrame element={element$.getValue()} onRemove={onRemove}>
        {entries$.getValue().map(entry => {
          const name = isReadable(entry) ? getEntryDisplayString(entry, getList()) : text('ERRORS.FORBIDDEN.NAME')
          return (
            <div key={entry.uuid} class="tavrik-automation-value__entry">
              <span class="ui-truncate" dir="auto">
                {name}
              </span>
              <DialogToggle
                opens={editTag(entry.uuid)}
                onResult={tag => set({ tags: { ...read<Tags>('tags'), [entry.uuid]: tag } })}
              >
                <Button kind="quiet" size="s" icon="adjustments" label={text('DEPENDENCIES.DEPENDENCY_DETAILS')} />
              </DialogToggle>
              <Button
                kind="quiet"
                size="s"
                icon="x"
                label={text('AUTOMATIONS.REMOVE_VALUE', { name })}
                onPress={() => set({ references: peek(uuids$).filter(uuid => uuid !== entry.uuid) })}
              />
            </div>
          )
        })}
        <div class="ui-line">
          <DialogToggle opens={pick} onResult={add}>
            <Button size="s" icon="plus">
              {text('CONTROLS.REFERENCES.CHOOSE')}
            </Button>
          </DialogToggle>
          <Checkbox value={Boolean(read('milestone'))} onChange={milestone => set({ milestone })}>
            {text('AUTOMATIONS.MILESTONE')}
          </Checkbox>
        </div>
      </ValueFrame>
    )
  },
)
