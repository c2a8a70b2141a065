/** Forms: how their pages are filled in, and what each type of question shows and can be set to. */
import type texts from '#localization/en/forms.json'
import type runTexts from '#localization/en/forms.run.json'

export { ControlFrame } from './controls/control-frame'
export type { ControlSettingsProps, ControlView } from './controls/control-view'
export { findControlView } from './controls/control-views'
export { MarkdownText } from './controls/markdown-text'
export { type FormRun, type FormRunOptions, NumberingContext } from './run/form-run'
export { FormScreen } from './run/form-screen'
export { Progress as FormProgressBar } from './run/progress'
export { changeControl } from './settings/change'
export { makePublicRole } from './settings/public-role'

declare module '#client/core' {
  interface Texts extends FormTexts {}
}
type FormTexts = typeof texts & typeof runTexts
