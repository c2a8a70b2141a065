import { component } from '#client/core'
import type { ControlProps } from '../control-view'
import { MarkdownText } from '../markdown-text'

export const OutputControl = component<ControlProps>('tavrikFormViewTextOutputControl', ({ control$ }) => () => (
  <MarkdownText text={control$.getValue().text ?? ''} />
))
