import { Choice } from '#client/controls'
import { type TextKey, text } from '#client/core'
import { type Dialog, type DialogOptions, type DialogService, Field, Icon, iconOf, selectDialog } from '#client/ui'
import type { AutomationActionType, AutomationTriggerType } from '#shared/constants/data-model/expressions'
import { actionKinds, triggerKinds } from '../words/step-words'

export interface StepKind<Type extends string> {
  id: Type
  iconClassNames: string
  title: TextKey
  explanation: TextKey
}
export const triggerOptions: readonly StepKind<AutomationTriggerType>[] = triggerKinds.map(({ name, ...kind }) => ({
  ...kind,
  title: `AUTOMATIONS.TRIGGERS.${name}.TITLE`,
  explanation: `AUTOMATIONS.TRIGGERS.${name}.TEXT`,
}))
export const actionOptions: readonly StepKind<AutomationActionType>[] = actionKinds.map(({ name, ...kind }) => ({
  ...kind,
  title: `AUTOMATIONS.ACTIONS.${name}.TITLE`,
  explanation: `AUTOMATIONS.ACTIONS.${name}.TEXT`,
}))

/** The kinds of triggers or actions, each with what it does. */
export const selectKind = <Type extends string>(
  dialogs: DialogService,
  options: readonly StepKind<Type>[],
  initialOption: StepKind<Type> | undefined,
  how: DialogOptions = { mode: 'dropdown' },
): Dialog<StepKind<Type>> =>
  selectDialog(
    dialogs,
    {
      options,
      initialOption: initialOption ?? null,
      key: 'id',
      showSearch: false,
      getTitleForOption: ({ title }) => text(title),
      getSubTitleForOption: ({ explanation }) => text(explanation),
      getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
    },
    how,
  )

interface KindChoiceProps<Type extends string> {
  dialogs: DialogService
  label: string
  options: readonly StepKind<Type>[]
  chosen: Type | undefined
  onChange: (kind: StepKind<Type>) => void
}
export function KindChoice<Type extends string>({ dialogs, label, options, chosen, onChange }: KindChoiceProps<Type>) {
  const kind = options.find(({ id }) => id === chosen)
  return (
    <Field label={label} hint={kind && text(kind.explanation)}>
      <Choice opens={() => selectKind(dialogs, options, kind)} onResult={onChange}>
        {kind ? (
          <>
            <Icon name={iconOf(kind.iconClassNames) ?? 'bolt'} />
            <span class="ui-truncate">{text(kind.title)}</span>
          </>
        ) : (
          <span class="ui-muted">{text('AUTOMATIONS.CHOOSE')}</span>
        )}
      </Choice>
    </Field>
  )
}
