import '../editor/automations.css'
import { component, text } from '#client/core'
import { Button, classes, Empty, Icon, type Load, Loaded } from '#client/ui'
import type { Automation } from '#contract/automations'
import { didAutomationExceededConsecutiveErrorCount } from '#shared/automations/build'
import { makeStepWords } from '../words/step-words'

interface AutomationsListProps {
  automations: Load<readonly Automation[]>
  /** The one that stands open beside the list. A new one has an empty one. */
  openUuid?: string
  onOpen: (automation: Automation) => void
  /** Without it, nobody is offered to make the first one. */
  onCreate?: () => void
  canCreate: boolean
}

function AutomationState({ automation }: { automation: Automation }) {
  const isStopped = didAutomationExceededConsecutiveErrorCount(automation) || automation.lacksRights === true
  const isRunning = automation.active && !isStopped
  // Others may rely on what it does: they must not read that all is well.
  const isFailing = isRunning && automation.consecutiveErrorCount > 0
  const running = isFailing ? 'AUTOMATION_ACTIVITY_FAILED_TITLE' : 'AUTOMATIONS.ENABLED'
  return (
    <span
      class={classes(
        'tavrik-automation-rule__state',
        (isStopped || isFailing) && 'tavrik-automation-bad',
        isRunning && !isFailing && 'tavrik-automation-good',
      )}
    >
      {(isStopped || isFailing) && <Icon name="alert-triangle" />}
      {text(isRunning ? running : 'AUTOMATIONS.DISABLED')}
    </span>
  )
}

/** Automations by their names, each with what it does and whether it is on. */
export const AutomationsList = component<AutomationsListProps>('tavrikAutomationsList', (props, scope) => {
  const { automations$, openUuid$, canCreate$, onOpen, onCreate } = props
  const words = makeStepWords(scope)
  return () => (
    <Loaded
      of={automations$.getValue()}
      empty={
        <Empty icon="bolt" title={text('AUTOMATIONS.NONE.TITLE')} text={text('AUTOMATIONS.NONE.TEXT')}>
          {canCreate$.getValue() && (
            // Beside an open one, its Save is the next step.
            <Button
              kind={openUuid$.getValue() === undefined ? 'primary' : undefined}
              icon="plus"
              onPress={() => onCreate()}
            >
              {text('AUTOMATION_CREATE')}
            </Button>
          )}
        </Empty>
      }
    >
      {all => (
        <ul>
          {all.map(automation => (
            <li key={automation.uuid}>
              <button
                type="button"
                class="tavrik-automation-rule"
                aria-current={automation.uuid === openUuid$.getValue() || undefined}
                onClick={() => onOpen(automation)}
              >
                <span class="tavrik-automation-rule__name ui-truncate" dir="auto">
                  {automation.name}
                </span>
                <AutomationState automation={automation} />
                <span class="tavrik-automation-rule__text" dir="auto">
                  {words.getAutomationDescription(automation)}
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </Loaded>
  )
})
