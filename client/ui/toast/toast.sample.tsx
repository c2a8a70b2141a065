/*
 * Offers a button for each kind of toast, so that they can be tried by hand. Each button hands the
 * `ToastService` of its scope to a function that shows one toast. The states go from finished
 * events through running work to toasts with several buttons.
 */
import { component } from '#client/core'
import { Button } from '../button/button'
import type { ToastService } from './toast-service'

export const title = 'Toasts'

/**
 * The text between the tags becomes the label of the button. What `shows` returns, a toast or a
 * promise, is not used.
 */
interface PressProps {
  children: string
  shows: (toasts: ToastService) => unknown
}
const Press = component<PressProps>('sampleToast', ({ shows, children$ }, scope) => {
  const toasts = scope.service('ToastService')
  return () => <Button onPress={() => void shows(toasts)}>{children$.getValue()}</Button>
})

/**
 * Stands in for the work behind a button. The press still closes the toast, because it goes on to
 * the toast itself.
 */
const nothing = () => {}
/**
 * Settles after three seconds, and the spinner's toast goes with it.
 */
const work = () => new Promise(resolve => setTimeout(resolve, 3000))

/**
 * Toasts made by `success` leave after 3 seconds, or after 8 with an action; the others have no
 * timeout and stay. The reminder and the new version have a `uniqueKey`, so pressing their button
 * again adds no second toast.
 */
export const states = {
  'What has happened': () => (
    <div class="ui-line">
      <Press shows={toasts => toasts.success('Copied')}>Done</Press>
      <Press shows={toasts => toasts.success('Moved to Packaging', { action: { title: 'Undo', onPress: nothing } })}>
        Can be undone
      </Press>
      <Press
        shows={toasts =>
          toasts.error('Proof.pdf was not uploaded', {
            message: 'The connection was lost.',
            action: { title: 'Try again', onPress: nothing },
          })
        }
      >
        Failed
      </Press>
      <Press
        shows={toasts =>
          toasts.create({
            type: 'warning',
            title: 'Two files are too large',
            message: 'The other five are on their way.',
          })
        }
      >
        Warning
      </Press>
    </div>
  ),
  'What is going on': () => (
    <Press shows={toasts => toasts.createSpinner(work(), { title: 'Exporting 15 tasks' })}>Under way</Press>
  ),
  'More than one way on': () => (
    <div class="ui-line">
      <Press
        shows={toasts =>
          toasts.create({
            title: 'Wordmark, round three',
            message: 'Due today, 17:00',
            uniqueKey: 'sample-reminder',
            showCustomButton: true,
            customButtonText: 'Mark as done',
            showLinkButton: true,
            linkText: 'Open',
            customDropdown: {
              iconClass: 'ti ti-time',
              title: 'Remind me later',
              options: [{ text: 'In 10 minutes', onClick: nothing }],
            },
          })
        }
      >
        Reminder
      </Press>
      <Press
        shows={toasts =>
          toasts.create({
            title: 'A new version is here',
            uniqueKey: 'sample-version',
            showReloadButton: true,
            showDismissButton: true,
          })
        }
      >
        New version
      </Press>
    </div>
  ),
}
