import { component, text } from '#client/core'
import { Icon, iconOf } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { Automation, AutomationAction } from '#contract/automations'
import { findRunFailure } from '#shared/automations/failures'
import { activityTypes } from '#shared/constants/data-model/activities'
import { kindOfAction, type StepWords } from '../words/step-words'
import { withStrong } from '../words/strong'

/** What an activity of an automation holds: the automation as it was then, and what became of its actions. */
export interface RunData {
  automation?: Automation
  failedAction?: { uuid: string; error?: { message?: string } }
  context?: { actions?: Readonly<Record<string, unknown>> }
}
export const readRun = ({ changedData }: Activity): RunData => (changedData ?? {}) as RunData
export const isRun = ({ type }: Activity): boolean => type === activityTypes.TYPE.AUTOMATION_RUN

export function getOutcome(
  { uuid }: AutomationAction,
  { failedAction, context }: RunData,
): 'fail' | 'success' | undefined {
  if (failedAction?.uuid === uuid) return 'fail'
  return context?.actions && uuid in context.actions ? 'success' : undefined
}

const outcomes = {
  success: { icon: 'check', name: 'AUTOMATIONS.OUTCOME.DONE', color: 'tavrik-automation-good' },
  fail: { icon: 'x', name: 'AUTOMATIONS.OUTCOME.FAILED', color: 'tavrik-automation-bad' },
} as const

function sayWhy(message: string | undefined): string {
  const failure = findRunFailure(message)
  return failure ? text(`AUTOMATIONS.FAILURE.${failure}`) : message || text('AUTOMATIONS.UNKNOWN_ERROR')
}

interface RunStepsProps {
  run: RunData & { automation: Automation }
  words: StepWords
}

/** The steps of an automation as they were in one run, each with its outcome. Those behind a failed one did not run. */
export const RunSteps = component<RunStepsProps>('tavrikAutomationRunSteps', ({ run$, words$ }) => () => {
  const run = run$.getValue()
  const words = words$.getValue()
  const { automation, failedAction } = run
  const context = { automation }
  return (
    <ol class="tavrik-run__steps">
      <li class="tavrik-run__step">
        <Icon name="bolt" />
        <div>
          <div>{withStrong(words.getTriggerTitle(automation.trigger))}</div>
          <div class="ui-small ui-muted ui-truncate">{words.getListContextForStep(automation.trigger, context)}</div>
        </div>
        <span />
      </li>
      {automation.actions.map(action => {
        const outcome = getOutcome(action, run)
        const shown = outcome && outcomes[outcome]
        return (
          <li key={action.uuid} class="tavrik-run__step">
            <Icon name={iconOf(kindOfAction(action)?.iconClassNames) ?? 'bolt'} />
            <div>
              <div>{withStrong(words.getActionTitle(action, context))}</div>
              {outcome === 'fail' ? (
                <div class="ui-small tavrik-automation-bad" dir="auto">
                  {sayWhy(failedAction?.error?.message)}
                </div>
              ) : (
                <div class="ui-small ui-muted ui-truncate">{words.getListContextForStep(action, context)}</div>
              )}
            </div>
            <span class={`tavrik-run__outcome ${shown?.color ?? ''}`}>
              {shown && <Icon name={shown.icon} />}
              {shown && text(shown.name)}
            </span>
          </li>
        )
      })}
    </ol>
  )
})
