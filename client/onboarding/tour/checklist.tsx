import { type Observable, text } from '#client/core'
import { Button, defineDialog, Icon, Progress } from '#client/ui'
import { reasons } from './open-step'

export interface TourItem {
  done: boolean
  title: string
}

/** What a newcomer has done and still will. It stays in its corner until the tour is over, and holds the way out. */
export const ChecklistCard = defineDialog<{ onboardingChecklist$: Observable<readonly TourItem[]> }>(
  'tavrikBaseOnboardingChecklistDialog',
  {
    isForm: false,
    showHeader: false,
    showDropdownArrow: false,
    shouldCloseOnStateChange: () => false,
    windowClassNames: ['tavrik-onboarding-checklist-dialog-window'],
  },
  ({ onboardingChecklist$ }, scope, $dialog) => {
    $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
      if (reasonToClose === 'onboarding:complete') resolve(null)
      if (reasonToClose === reasons.abort) reject()
    })
    function abortOnboarding(): void {
      scope.service('ApplicationEventBus').emit('tavrik-onboarding-flow:abort')
      void $dialog.cancel(reasons.abort)
    }
    return () => {
      const items = onboardingChecklist$.getValue()
      const done = items.filter(item => item.done).length
      const count = items.length
      const progress = text('IN_APP_ONBOARDING.PROGRESS', { done, count })
      return (
        <div class="tavrik-checklist" keep-dialogs-open-on-click="">
          <h2 class="tavrik-checklist__head">
            {text('IN_APP_ONBOARDING.HEADING')}
            <span class="ui-meta">{progress}</span>
          </h2>
          <Progress value={done / count} label={progress} />
          <ul>
            {items.map(item => (
              <li key={item.title} data-done={item.done || undefined}>
                <Icon name={item.done ? 'circle-check' : 'circle'} />
                {item.title}
              </li>
            ))}
          </ul>
          <Button kind="quiet" onPress={abortOnboarding}>
            {text('IN_APP_ONBOARDING.ABORT')}
          </Button>
        </div>
      )
    }
  },
)
