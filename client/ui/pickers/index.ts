import type texts from '#localization/en/ui.pickers.json'

export type { ResourceOption } from './choices'
export type { SelectListInput } from './select-list.dialog'
export type { SelectResourcesInput } from './select-multiple-resources.dialog'
export type { SelectWorkspaceInput } from './select-workspace.dialog'

declare module '#client/core' {
  interface Texts extends PickerTexts {}
}
type PickerTexts = typeof texts
