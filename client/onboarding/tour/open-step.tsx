/**
 * `openUserInterfaceOnboardingDialog`: one step of a tour on the real page, a card that points at a control. Only its own
 * buttons close it, and whoever ends the whole tour.
 */
import './tour.css'
import { createRef } from 'preact'
import { linkTo, type Needs, text } from '#client/core'
import { Button, Cover, defineDialog, Icon } from '#client/ui'
import { findAnchor } from './find-anchor'
import { lightUp } from './spotlight'

export interface TourStep {
  title: string
  text: string
  image?: 'switch-views' | 'drag-and-drop'
  learnMoreLink?: string
  /** Under this name the server hears how it ended. */
  event?: string
  showSkipButton?: boolean
  /** The control can be pressed, as a way to go on. */
  onToggleCloneClicked?: (step: { next(): void }) => void
}
/** Resolves when people go on, or when the control is not there; rejects when they end the tour. */
export type OpenTourStep = (selector: string, step: TourStep) => Promise<void>

declare module '#client/core' {
  interface Services {
    openUserInterfaceOnboardingDialog: OpenTourStep
  }
  interface ApplicationEvents {
    /** Somebody has ended the tour: the open step goes with it. */
    'tavrik-onboarding-flow:abort': []
  }
}

export const reasons = { next: 'onboarding:next', abort: 'onboarding:abort' } as const

const pictures = {
  'switch-views': () => (
    <div class="tavrik-tour__picture">
      <Cover view="board" color="violet" />
      <Icon name="arrows-left-right" />
      <Cover view="table" color="violet" />
    </div>
  ),
  'drag-and-drop': () => (
    <div class="tavrik-tour__picture tavrik-tour__picture--dragging">
      <span class="tavrik-tour__column">
        <span />
        <span />
      </span>
      <span class="tavrik-tour__column">
        <span />
      </span>
      <span class="tavrik-tour__card">
        <Icon name="hand-grab" />
      </span>
    </div>
  ),
}

interface StepInput extends TourStep {
  /** How it ended. */
  track(outcome: 'completed' | 'aborted'): void
}

const StepCard = defineDialog<StepInput>(
  'tavrikUserInterfaceOnboardingDialog',
  { isForm: false, showHeader: false, shouldCloseOnStateChange: () => false },
  ({ title$, text$, image$, learnMoreLink$, showSkipButton$, track }, scope, $dialog) => {
    const abort = () => void $dialog.cancel(reasons.abort)
    scope.own(scope.service('ApplicationEventBus').on('tavrik-onboarding-flow:abort', abort))
    $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
      if (reasonToClose === reasons.next) {
        track('completed')
        resolve(null)
      } else if (reasonToClose === reasons.abort) {
        track('aborted')
        reject()
      }
    })
    const card = createRef<HTMLDivElement>()
    const nextButton = createRef<HTMLButtonElement>()
    /** What the card points at is only shown. Whoever presses it, or begins to type, is led to the button that goes on. */
    function pointOut(event: Event): void {
      const isTyped = event instanceof KeyboardEvent && event.key.length === 1 && event.key !== ' '
      if (!isTyped && card.current && event.composedPath().includes(card.current)) return
      nextButton.current?.animate({ scale: [1, 1.15, 1], outline: ['2px solid var(--tav-focus)', 'none'] }, 400)
    }
    for (const event of ['pointerdown', 'keydown'] as const) scope.listen(window, event, pointOut, { capture: true })
    return () => {
      const image = image$.getValue()
      const link = learnMoreLink$.getValue()
      return (
        <div class="tavrik-tour" ref={card}>
          {image && pictures[image]()}
          <h2 class="tavrik-tour__title">{title$.getValue()}</h2>
          <p class="ui-secondary">{text$.getValue()}</p>
          <p class="ui-meta">{text('IN_APP_ONBOARDING.ONLY_SHOWN')}</p>
          {link && (
            <a class="ui-link" {...linkTo(link)}>
              {text('IN_APP_ONBOARDING.LEARN_MORE')}
            </a>
          )}
          <footer class="tavrik-tour__foot">
            <Button ref={nextButton} kind="primary" onPress={() => void $dialog.submit(reasons.next)}>
              {text('IN_APP_ONBOARDING.NEXT')}
            </Button>
            {/* The checklist has this for the mouse. With the keyboard one gets only here, so it shows when it is reached. */}
            <Button kind="quiet" class={showSkipButton$.getValue() ? '' : 'tavrik-tour__skip'} onPress={abort}>
              {text('IN_APP_ONBOARDING.ABORT')}
            </Button>
          </footer>
        </div>
      )
    }
  },
)

const wideLinePx = 600

export const openStepNeeds = ['TavrikUiDialogService', 'TavrikOnboardingService', 'ApplicationEventBus'] as const

export const makeOpenStep =
  ({
    TavrikUiDialogService,
    TavrikOnboardingService,
    ApplicationEventBus,
  }: Needs<(typeof openStepNeeds)[number]>): OpenTourStep =>
  async (selector, step) => {
    let isAborted = false
    const stopListening = ApplicationEventBus.on('tavrik-onboarding-flow:abort', () => {
      isAborted = true
    })
    const anchor = await findAnchor(selector).finally(stopListening)
    if (isAborted) return Promise.reject()
    if (!anchor) return console.error('openUserInterfaceOnboardingDialog: toggleElement not found', selector)
    // At the edge of a long list something that sticks there, such as the sums of a table, would lie over it.
    anchor.scrollIntoView({ block: 'center', inline: 'nearest' })
    const track = (outcome: string) => {
      if (step.event) TavrikOnboardingService.trackEvent({ name: `in-app-${step.event}-${outcome}` }).catch(() => {})
    }
    const dialog = TavrikUiDialogService.createDialog(
      StepCard,
      { ...step, track },
      {
        mode: 'dropdown',
        toggleElement: anchor,
        // At the end of a wide line: below its beginning stand the tasks that were just named.
        ...(anchor.clientWidth > wideLinePx && { preferredDropdownPositionX: 'left' as const }),
        windowClassNames: ['tavrik-user-interface-onboarding-dialog-window'],
      },
    )
    const { onToggleCloneClicked } = step
    const next = () => void dialog.submit(reasons.next)
    const putOut = lightUp(anchor, onToggleCloneClicked && (() => onToggleCloneClicked({ next })))
    await dialog.open().finally(putOut)
  }
