/** The answers with which every product begins. What the areas say comes after them. */
import type { DialogName } from '#client/ui'
import { type Configuration, configure } from '../app-config'
import { answerForApp } from './app'
import { answerWithDialogs } from './dialogs'

export const usualAnswers = (hasDialog: (name: DialogName) => boolean): Configuration[] => [
  configure(answerForApp),
  configure(config => answerWithDialogs(config, hasDialog)),
]
