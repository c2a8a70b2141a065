import { Choice } from '#client/controls'
import { component, getEntryDisplayString, ifRefused, peek, text } from '#client/core'
import { Field } from '#client/ui'
import type { Expression } from '#contract/automations'
import type { List } from '#contract/lists'
import type { ExpressionContext } from '#shared/automations/build'
import { buildEntryIdentifiersExpression, isExpression } from '#shared/expressions/build'
import { constantOf } from '#shared/expressions/nodes'
import { DataChoice } from '../values/data-choice'
import { ExpressionTypeSettings } from '../values/value-frame'
import type { AutomationPlaceholders } from '../words/placeholders'
import { ListChoice } from './list-choice'
import { getCurrentListIdForOrganization } from './select-list'

interface EntrySettingsProps {
  entry: Expression | null | undefined
  context: ExpressionContext
  organizationId: number
  data: AutomationPlaceholders
  onChange: (entry: Expression | null) => void
}

/** The entry on which an action works: always the same one, or one of the run. */
export const EntrySettings = component<EntrySettingsProps>(
  'tavrikAutomationEntrySettings',
  ({ entry$, context$, organizationId$, data$, onChange }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const store = scope.service('TavrikStore')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const data = peek(data$)
    const isStatic = () => isExpression(entry$.getValue(), 'entry-identifiers')
    const getListId = () => (constantOf(entry$.getValue()?.listId) as number | null) ?? undefined
    const findList = () => allListsById$.getValue()[getListId() ?? Number.NaN] as List | undefined

    const chosen$ = scope.AsyncComputedObservableValue(
      [entry$],
      async entry => {
        const listId = constantOf(entry?.listId) as number | null | undefined
        const uuid = constantOf(entry?.uuid) as string | null | undefined
        if (!isExpression(entry, 'entry-identifiers') || !listId || !uuid) return ''
        const found = await store.entry({ listId, uuid }).load().catch(ifRefused(undefined))
        return found ? getEntryDisplayString(found, findList()) : text('ERRORS.NOT_FOUND.NAME')
      },
      '',
    )
    const switchKind = (toStatic: boolean) =>
      onChange(
        toStatic
          ? buildEntryIdentifiersExpression({
              listId: getCurrentListIdForOrganization(scope, peek(organizationId$)),
              uuid: null,
            })
          : null,
      )
    const pick = () => {
      const childList = findList()
      return dialogs.createDialog(
        'SelectReferenceDialog',
        { childList: childList as List, allowCreation: false },
        { mode: 'dropdown' },
      )
    }

    return () => (
      <>
        <div class="tavrik-automation-value">
          <div class="tavrik-automation-value__head">
            <span class="ui-field__label">{text('AUTOMATIONS.ENTRY')}</span>
            <span class="ui-push" />
            <ExpressionTypeSettings isStatic={isStatic()} onChange={switchKind} />
          </div>
          {!isStatic() && (
            <DataChoice
              expression={entry$.getValue()}
              context={context$.getValue()}
              describe={data.getEntryExpressionPlaceholder}
              offer={context => data.findEntries(context)}
              onChange={onChange}
            />
          )}
        </div>
        {isStatic() && (
          <>
            <ListChoice
              organizationId={organizationId$.getValue()}
              listId={getListId()}
              onChange={({ id }) => onChange(buildEntryIdentifiersExpression({ listId: id, uuid: null }))}
            />
            {findList() && (
              <Field label={text('AUTOMATIONS.ENTRY')}>
                <Choice
                  opens={pick}
                  onResult={({ listId, uuid }) => onChange(buildEntryIdentifiersExpression({ listId, uuid }))}
                >
                  <span class={chosen$.getValue() ? 'ui-truncate' : 'ui-muted'} dir="auto">
                    {chosen$.getValue() || text('AUTOMATIONS.CHOOSE')}
                  </span>
                </Choice>
              </Field>
            )}
          </>
        )}
      </>
    )
  },
)
