import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Icon, iconOf, ListRow, ListSection } from '#client/ui'
import type { Automation } from '#contract/automations'
import type { AutomationSuggestion } from '#shared/automations/suggestions'

interface ChosenSuggestion {
  /** Absent: the user builds one from nothing. */
  automation?: Partial<Automation>
}

/** Ready-made automations that fit a list, and the way to one of the user's own. */
export const AutomationSuggestionsDialog = defineDialog<
  { suggestions: readonly AutomationSuggestion[] },
  ChosenSuggestion
>('AutomationSuggestionsDialog', { size: 'medium', isForm: false }, ({ suggestions$ }, _, $dialog) => {
  const icons = ({ triggerIconClassNames, actionIconClassNames }: AutomationSuggestion) => (
    <span class="tavrik-automation-icons">
      <Icon name={iconOf(triggerIconClassNames) ?? 'bolt'} />
      <Icon name="chevron-right" />
      <Icon name={iconOf(actionIconClassNames) ?? 'bolt'} />
    </span>
  )
  return () => (
    <>
      <DialogHeader title={text('AUTOMATIONS.SUGGESTIONS')} />
      <DialogContent>
        <ListSection>
          {suggestions$.getValue().map(suggestion => (
            <ListRow
              key={suggestion.name}
              left={icons(suggestion)}
              title={suggestion.name}
              onPress={() => void $dialog.finish({ automation: suggestion.automation })}
            />
          ))}
        </ListSection>
        <ListSection>
          <ListRow
            icon="plus"
            title={text('AUTOMATIONS.SUGGESTIONS.EMPTY')}
            subTitle={text('AUTOMATIONS.SUGGESTIONS.EMPTY_TEXT')}
            onPress={() => void $dialog.finish({})}
          />
        </ListSection>
      </DialogContent>
    </>
  )
})

declare module '#client/ui' {
  interface Dialogs {
    AutomationSuggestionsDialog: typeof AutomationSuggestionsDialog
  }
}
