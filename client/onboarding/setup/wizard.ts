/** How the steps of the setup lead to each other: the next one lies on this one, which keeps its inputs. */
import { device, isTextField, type ObservableValue, type Scope, text } from '#client/core'
import { type DialogHandle, type DialogOptions, holdBackButton } from '#client/ui'
import type { OnboardingEvent } from '#contract/onboarding'
import type { SetupResult } from './first-project'

export const stepOptions: DialogOptions = {
  size: 'extra-large',
  title: () => text('PRE_APP_SETUP.CREATE_FIRST_PROJECT_HEADING'),
  showHeader: false,
  swipeToDismiss: false,
  shouldCloseOnStateChange: () => false,
  windowClassNames: ['tavrik-ui-dialog-window--transparent-backdrop'],
  dialogClassNames: ['tavrik-pre-app-setup-dialog'],
}

const inputs = ['project', 'organization', 'task one', 'task two', 'task three', 'view', 'emails'] as const
type InputName = (typeof inputs)[number]
const keyOf = (input: InputName) => `tavrik-first-steps: ${input}`

/** People who go back to correct something find the later steps as they left them, also when the page was loaded anew. */
export const keepTyped = <T>(scope: Scope, input: InputName, atFirst: T): ObservableValue<T> =>
  scope.PersistedObservableValue<T>({
    key: keyOf(input),
    value: atFirst,
    storage: scope.service('DraftStorageService').open(),
  })
/** Hands over what forgets it: by then its scope has ended. */
export function forgetTyped(scope: Scope): () => void {
  const storage = scope.service('DraftStorageService').open()
  return () => {
    for (const input of inputs) storage.removeItem(keyOf(input))
  }
}

export function makeTracking(scope: Scope, debugMode: boolean) {
  const { trackEvent } = scope.service('TavrikOnboardingService')
  return (event: OnboardingEvent) => void trackEvent(event, { debugMode }).catch(() => {})
}

/** On a computer, too, the browser's Back leads to the step before, not away from all of them. Phones do that for every dialog. */
export function followBackButton(
  scope: Scope,
  $dialog: DialogHandle<SetupResult>,
  staysOpen: () => boolean = () => false,
): void {
  if (device.isPhone) return
  holdBackButton(scope, async () => {
    await $dialog.cancel($dialog.reasonsToClose.backButtonClicked)
    return staysOpen()
  })
}

/** Only its way back closes a step. With the last one all of them end. */
export function leadBack(scope: Scope, $dialog: DialogHandle<SetupResult>, onBack: () => void): () => void {
  followBackButton(scope, $dialog)
  const { backButtonClicked } = $dialog.reasonsToClose
  $dialog.setCloseHandler(({ reasonToClose, reject }) => {
    if (reasonToClose !== backButtonClicked) return
    onBack()
    reject()
  })
  return () => void $dialog.cancel(backButtonClicked)
}

/**
 * Opens the next step, once, however often Enter is pressed. The button that leads there has the focus meanwhile: so what is
 * typed on the way belongs to the next step. Whoever comes back means to correct something.
 */
export function leadOn({ containerKey }: DialogHandle<SetupResult>) {
  let isOpen = false
  return async (open: (options: DialogOptions) => Promise<unknown>): Promise<void> => {
    if (isOpen) return
    isOpen = true
    const button = document.querySelector<HTMLElement>(
      '.tavrik-ui-dialog__page:not([inert]) .tavrik-setup__foot > .ui-button--primary',
    )
    button?.focus()
    await open({ containerKey })
    isOpen = false
    focusOnceInFront(button)
  }
}

/** The step that was left is on its way out for some frames yet. */
function focusOnceInFront(button: HTMLElement | null, framesLeft = 120): void {
  if (!button?.isConnected || !framesLeft) return
  if (button.closest('[inert]')) return void requestAnimationFrame(() => focusOnceInFront(button, framesLeft - 1))
  const fields = [...(button.closest('form')?.querySelectorAll('input') ?? [])].filter(isTextField)
  const field = fields.length === 1 ? fields[0] : fields.find(({ value }) => !value.trim())
  if (field) field.select()
  else button.focus()
}
