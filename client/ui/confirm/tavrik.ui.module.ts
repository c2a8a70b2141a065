/*
 * Registers `makeConfirmService` as `TavrikConfirmService`, with the two services it needs, and
 * adds the types of its words to `Texts`.
 */
import { module } from '#client/core'
import type texts from '#localization/en/ui.confirm.json'
import type questions from '#localization/en/ui.questions.json'
import { makeConfirmService } from './confirm-service'

export default module('tavrik.ui').factory(
  'TavrikConfirmService',
  ['TavrikUiDialogService', 'Injector'],
  makeConfirmService,
)

declare module '#client/core' {
  interface Texts extends ConfirmTexts {}
}
type ConfirmTexts = typeof texts & typeof questions
