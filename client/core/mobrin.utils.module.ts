import type modelErrors from '#localization/en/model.errors.json'
import type model from '#localization/en/model.json'
import { type AppRules, makeAppRules } from './app-rules'
import { makeLogger } from './logger'
import { module } from './module'

declare module '#client/core' {
  interface Services {
    AppRules: AppRules
  }
  /** What the shared tables name: they are read by all areas and lie below them. */
  interface Texts extends ModelTexts {}
}
type ModelTexts = typeof model & typeof modelErrors

export default module('mobrin.utils', { requires: ['tavgular'] })
  .factory('Logger', ['globals'], makeLogger)
  .factory('AppRules', ['globals'], makeAppRules)
