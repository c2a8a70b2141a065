/*
 * Shows the questions of `TavrikConfirmService` behind buttons, one for each kind of use. Each
 * `Ask` gets a function that is handed the service and opens one question when its button is
 * pressed. The answers are dropped.
 */
import { component } from '#client/core'
import { Button } from '../button/button'
import { type ConfirmService, isConfirmed } from './confirm-service'

export const title = 'Questions'

interface AskProps {
  children: string
  asks: (questions: ConfirmService) => Promise<unknown>
}
/**
 * `isConfirmed` makes false of a question that is turned down, so that no rejection is left
 * without a handler. Errors still pass through it.
 */
const Ask = component<AskProps>('sampleQuestion', ({ asks, children$ }, scope) => {
  const questions = scope.service('TavrikConfirmService')
  return () => <Button onPress={() => void isConfirmed(asks(questions))}>{children$.getValue()}</Button>
})

const list = { name: 'Rebrand', resourceType: 'taskList', itemName: null, itemNamePlural: null }
/**
 * Takes three seconds. `cancelableSpinner` gets no `minTime` here and so waits 0 ms before it
 * shows its dialog. Whoever cancels it causes an `Error`, which `isConfirmed` would throw again:
 * that is why the sample catches it itself.
 */
const work = () => new Promise(resolve => setTimeout(resolve, 3000))

/**
 * The labels under "Long answers" have 15 + 9 = 24 letters, more than the 20 that fit a row, and
 * so show the stacked buttons.
 */
export const states = {
  'That can’t be undone': () => (
    <div class="ui-line">
      <Ask asks={questions => questions.confirmDeprecateList(list)}>Archive a list</Ask>
      <Ask
        asks={questions =>
          questions.confirmDelete({
            title: 'Delete 12 tasks for good?',
            text: 'They are taken out of the archive too.',
            okButtonText: 'Delete for good',
            cancelButtonText: 'Keep them',
          })
        }
      >
        Long answers
      </Ask>
    </div>
  ),
  'Before going on': () => (
    <div class="ui-line">
      <Ask asks={questions => questions.confirmUnsavedChanges()}>Leave a form</Ask>
      <Ask
        asks={questions =>
          questions.alert({ text: 'Your browser has no access to the microphone. Allow it in its settings.' })
        }
      >
        Only to be read
      </Ask>
      <Ask
        asks={questions =>
          questions.prompt({
            title: 'Name of the filter',
            okButtonText: 'Save filter',
            inputPlaceholder: 'Due this week',
          })
        }
      >
        To be typed
      </Ask>
      <Ask
        asks={questions =>
          questions.prompt({ title: 'How many columns?', inputType: 'number', inputValue: 5, inputMinValue: 2 })
        }
      >
        A number
      </Ask>
      <Ask
        asks={questions =>
          questions.cancelableSpinner({ title: 'Preparing 12 files', promise: work() }).catch(() => {})
        }
      >
        Under way
      </Ask>
    </div>
  ),
}
