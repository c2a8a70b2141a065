/** What the five steps of the setup share: one question at the start, and beside it the project as it grows. */
import './setup.css'
import type { ComponentChildren } from 'preact'
import { text } from '#client/core'
import { Button } from '#client/ui'
import { ProjectPreview, type ProjectPreviewProps } from './project-preview'

const steps = [1, 2, 3, 4, 5]

interface SetupStepProps {
  step: number
  title: string
  lead: string
  /** What stands where the first step has no way back. */
  back: { label: string; onPress(): void }
  next: { label: string; onPress(): unknown; isBusy?: boolean }
  /** Enter in a field, where it does something else than `next`. */
  onEnter?(): unknown
  /** Between the two. */
  skip?: ComponentChildren
  preview: ProjectPreviewProps
  children: ComponentChildren
}

export function SetupStep({ step, title, lead, back, next, onEnter, skip, preview, children }: SetupStepProps) {
  const progress = text('PRE_APP_SETUP.STEP', { step, count: steps.length })
  return (
    // Whoever comes to its field hears the step and its question first.
    // biome-ignore lint/a11y/useSemanticElements: it is no group of fields
    <div class="tavrik-setup" role="group" aria-label={`${progress}. ${title}`}>
      <form
        class="tavrik-setup__ask"
        noValidate
        onSubmit={event => event.preventDefault()}
        onKeyDown={event => {
          if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return
          event.preventDefault()
          void (onEnter ?? next.onPress)()
        }}
      >
        <div class="tavrik-setup__top">
          <svg width="28" height="28" viewBox="0 0 32 32" aria-hidden="true">
            <rect width="32" height="32" rx="9" fill="var(--tav-accent)" />
            <path fill="var(--tav-on-accent)" d="M8.500 8h15v5h-15zM13.500 15h5v10h-5z" />
          </svg>
          <span class="tavrik-setup__steps" aria-hidden="true">
            {steps.map(each => (
              <span key={each} data-done={each <= step || undefined} />
            ))}
          </span>
          <span class="ui-meta">{progress}</span>
        </div>
        <h1 class="tavrik-setup__title">{title}</h1>
        <p class="tavrik-setup__lead">{lead}</p>
        <div class="tavrik-setup__inputs">{children}</div>
        <footer class="tavrik-setup__foot">
          <Button kind="quiet" size="l" onPress={back.onPress}>
            {back.label}
          </Button>
          {skip}
          <Button kind="primary" size="l" isBusy={next.isBusy} onPress={() => void next.onPress()}>
            {next.label}
          </Button>
        </footer>
      </form>
      <ProjectPreview {...preview} />
    </div>
  )
}

/** People pressed Enter too early: the first field that is still empty takes the focus. */
export function focusFirstEmpty(): void {
  const fields = document.querySelectorAll<HTMLInputElement>('.tavrik-ui-dialog__page:not([inert]) .tavrik-setup input')
  ;[...fields].find(({ value }) => !value.trim())?.focus()
}
