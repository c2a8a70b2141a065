/** The answers with which every product begins, and those of the base app. What the areas say comes after them. */
import type { OptionalDialogName } from '#client/ui'
import { type Configuration, configure } from '../app-config'
import { answerForApp } from './app'
import { answerWithDialogs } from './dialogs'

export const usualAnswers = (hasDialog: (name: OptionalDialogName) => boolean): Configuration[] => [
  configure(answerForApp),
  configure(config => answerWithDialogs(config, hasDialog)),
  configure('base', config => {
    config.transformComponent('tavrik-app-settings', [], () => 'tavrik-base-app-settings')
    config.transformComponent('tavrik-navigation-dialog-footer-content', [], () => null)
  }),
]
