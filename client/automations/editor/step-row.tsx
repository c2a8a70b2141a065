import type { ComponentChildren } from 'preact'
import { classes, type Dialog, DialogToggle, Icon, type IconName } from '#client/ui'
import { withStrong } from '../words/strong'

interface StepRowProps {
  icon: IconName
  color: string
  /** A sentence with isolated names. */
  title: string
  /** The list on which it works, or its conditions. */
  context: string | undefined
  /** What keeps it from running stands in the place of the context. */
  fault: string | undefined
  /** Its settings stand beside it. */
  isOpen: boolean
  isDisabled: boolean
  onPress: () => void
  /** Its menu. */
  children?: ComponentChildren
}

/** One step of an automation, as a sentence. */
export const StepRow = ({
  icon,
  color,
  title,
  context,
  fault,
  isOpen,
  isDisabled,
  onPress,
  children,
}: StepRowProps) => (
  <li class={classes('tavrik-step', isOpen && 'tavrik-step--open')} aria-current={isOpen ? 'step' : undefined}>
    <span class="ui-tile ui-tile--l" data-color={color}>
      <Icon name={icon} />
    </span>
    <button type="button" class="tavrik-step__main" disabled={isDisabled} onClick={onPress}>
      <span class="tavrik-step__title">{withStrong(title)}</span>
      <span class={fault ? 'tavrik-automation-bad' : 'tavrik-step__context'} dir="auto">
        {fault ?? context}
      </span>
    </button>
    {children}
  </li>
)

interface NewStepRowProps<Kind> {
  icon: IconName
  title: string
  opens: () => Dialog<Kind>
  onChoose: (kind: Kind) => void
}

/** The place of a step that is still to be chosen. */
export const NewStepRow = <Kind,>({ icon, title, opens, onChoose }: NewStepRowProps<Kind>) => (
  <li class="tavrik-step tavrik-step--add">
    <span class="ui-tile ui-tile--l">
      <Icon name={icon} />
    </span>
    <DialogToggle opens={opens} onResult={onChoose}>
      <button type="button" class="tavrik-step__main">
        {title}
      </button>
    </DialogToggle>
  </li>
)
