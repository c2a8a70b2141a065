import '../editor/automations.css'
import { uniqBy } from 'es-toolkit'
import { ObservableValue, peek, type TextKey, text } from '#client/core'
import { Button, DialogContent, defineDialog, Empty, Icon, type IconName, Loaded, load, tip } from '#client/ui'
import type { Activity, ActivityPage } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { PaneHeader } from '../editor/pane-header'
import { besideOf, type InPane } from '../panes/panes'
import { makeStepWords } from '../words/step-words'
import { isRun, RunSteps, readRun } from './run-steps'

const { TYPE } = activityTypes
const pageSize = 50

interface AutomationActivitiesInput extends InPane {
  loadActivities: (page: { limit: number; skip: number }) => Promise<ActivityPage>
  /** False where all of them belong to one automation. */
  showAutomationDetails?: boolean
}

const changes: { readonly [Type in number]?: { title: TextKey; icon: IconName } } = {
  [TYPE.CREATED_AUTOMATION]: { title: 'AUTOMATIONS.HISTORY.CREATED', icon: 'plus' },
  [TYPE.ACTIVATED_AUTOMATION]: { title: 'AUTOMATIONS.HISTORY.ACTIVATED', icon: 'player-play' },
  [TYPE.DEACTIVATED_AUTOMATION]: { title: 'AUTOMATIONS.HISTORY.DEACTIVATED', icon: 'player-pause' },
  [TYPE.UPDATED_AUTOMATION]: { title: 'AUTOMATIONS.HISTORY.UPDATED', icon: 'pencil' },
  [TYPE.DEPRECATED_AUTOMATION]: { title: 'AUTOMATIONS.HISTORY.DEPRECATED', icon: 'trash' },
}
function describe(activity: Activity): { title: string; icon: IconName; color: string } {
  if (isRun(activity))
    return readRun(activity).failedAction
      ? { title: text('AUTOMATION_ACTIVITY_FAILED_TITLE'), icon: 'circle-x', color: 'tavrik-automation-bad' }
      : { title: text('AUTOMATION_ACTIVITY_SUCCESS_TITLE'), icon: 'circle-check', color: 'tavrik-automation-good' }
  const { title, icon } = changes[activity.type] ?? {
    title: 'AUTOMATIONS.HISTORY.UPDATED' as const,
    icon: 'pencil' as const,
  }
  const name = activity.userDisplayname ?? text('UNKNOWN_USER')
  return { title: text(title, { name }), icon, color: 'ui-muted' }
}

/** What automations did, and what was done to them: the newest first. A run opens into its actions. */
export const AutomationActivitiesDialog = defineDialog<AutomationActivitiesInput>(
  'AutomationActivitiesDialog',
  { size: 'medium', isForm: false },
  (props, scope, $dialog) => {
    const beside = besideOf(scope, $dialog, peek(props.beside$))
    const format = scope.service('FormatService')
    const words = makeStepWords(scope)
    const more$ = ObservableValue(false)
    const openUuid$ = ObservableValue<string | undefined>(undefined)
    /** How many the server has gone through. New runs move the others on, so some come twice. */
    let passed = 0
    async function loadPage(skip: number): Promise<readonly Activity[]> {
      const { activities, thereAreMoreResults } = await props.loadActivities({ limit: pageSize, skip })
      passed = skip + activities.length
      more$.setValue(thereAreMoreResults)
      return activities
    }
    const loaded = load(scope, () => loadPage(0))
    async function loadMore(shown: readonly Activity[]): Promise<void> {
      try {
        loaded.setValue(uniqBy([...shown, ...(await loadPage(passed))], ({ uuid }) => uuid))
      } catch (error) {
        console.error('More activities of automations did not load', error)
      }
    }

    function renderActivity(activity: Activity) {
      const { title, icon, color } = describe(activity)
      const run = readRun(activity)
      const { automation } = run
      const isOpen = openUuid$.getValue() === activity.uuid
      const isNamed = props.showAutomationDetails$.getValue() !== false
      return (
        <li key={activity.uuid}>
          <button
            type="button"
            class="tavrik-run"
            aria-expanded={automation ? isOpen : undefined}
            disabled={!automation}
            onClick={() => openUuid$.setValue(isOpen ? undefined : activity.uuid)}
          >
            <span class={color}>
              <Icon name={icon} />
            </span>
            <span class="ui-truncate" dir="auto">
              {isNamed && `${automation?.name || text('AUTOMATIONS.UNKNOWN')}: `}
              {title}
            </span>
            <time
              class="ui-meta ui-push"
              dateTime={activity.created_at ?? ''}
              {...tip(format.dateLocale(activity.created_at))}
            >
              {format.dateLocaleHumanized(activity.created_at)}
            </time>
          </button>
          {isOpen && automation && <RunSteps run={{ ...run, automation }} words={words} />}
        </li>
      )
    }
    return () => (
      <>
        <PaneHeader title={text('AUTOMATIONS.HISTORY')} isPane={beside.isPane} />
        <DialogContent class="tavrik-automation-side tavrik-automation-side--runs">
          <Loaded
            of={loaded}
            empty={
              <Empty
                icon="history"
                title={text('AUTOMATIONS.HISTORY.NONE.TITLE')}
                text={text('AUTOMATIONS.HISTORY.NONE.TEXT')}
              />
            }
          >
            {activities => (
              <>
                <ul>{activities.map(renderActivity)}</ul>
                {more$.getValue() && (
                  <Button kind="quiet" isWide onPress={() => loadMore(activities)}>
                    {text('LOAD_MORE')}
                  </Button>
                )}
              </>
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AutomationActivitiesDialog: typeof AutomationActivitiesDialog
  }
}
