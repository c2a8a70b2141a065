import './recurrence.css'
import { component, peek, text } from '#client/core'
import { DialogToggle, dialogAround, Icon } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { DetailsState } from '../details-state'
import { ListEntryRecurrenceLogic } from './entry-recurrence'

interface RepetitionValueProps {
  state: DetailsState
  /** The date that repeats. Without one the user chooses it. */
  dateElement?: ListElement
  /** Where its name has no icon. */
  hasIcon?: boolean
}

/** How often an entry comes again. A press sets that up, or leads to where it ends. */
export const RepetitionValue = component<RepetitionValueProps>(
  'tavrikRepetitionValue',
  ({ state$, dateElement$, hasIcon$ }, scope) => {
    const { list$, listEntry$, allElements$, canUpdate$ } = peek(state$)
    const logic = ListEntryRecurrenceLogic(scope, { list$, elements$: allElements$, entry$: listEntry$ })
    const { ruleAsText$, ruleIsLoading$, errorMessage$ } = logic
    const $details = dialogAround(scope)

    const open = () => {
      if (peek(errorMessage$)) {
        void logic.reload()
        return null
      }
      return peek(logic.rule$)
        ? logic.getRecurrenceDialog({ onEntriesArchived: () => void $details?.cancel('entry archived') })
        : logic.getCreateRuleDialog({ dateElement: peek(dateElement$) })
    }
    const isDisabled = () => {
      if (ruleIsLoading$.getValue()) return true
      const isThere = Boolean(ruleAsText$.getValue() || errorMessage$.getValue())
      return !isThere && (!canUpdate$.getValue() || Boolean(listEntry$.getValue().deprecated_at))
    }
    const write = () => {
      if (ruleIsLoading$.getValue()) return ''
      return errorMessage$.getValue() ?? (ruleAsText$.getValue() || text('RECURRENCE.REPEATS_NEVER'))
    }
    return () => (
      <DialogToggle opens={open} isDisabled={isDisabled()}>
        <button type="button" class="ui-property__value" disabled={isDisabled()}>
          {hasIcon$.getValue() && <Icon name="repeat" />}
          <span class={ruleAsText$.getValue() ? 'tavrik-repetition' : 'tavrik-control-empty-message'}>{write()}</span>
        </button>
      </DialogToggle>
    )
  },
)
