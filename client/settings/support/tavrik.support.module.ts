import { module } from '#client/core'
import type texts from '#localization/en/support.json'
import { feedbackNeeds, makeUserFeedbackService } from './user-feedback-service'

export default module('tavrik.support', { requires: ['mobrin.authentication', 'tavrik.localization', 'tavrik.ui'] })
  .factory('UserFeedbackService', feedbackNeeds, makeUserFeedbackService)
  .run(['UserFeedbackService'], ({ UserFeedbackService }) => UserFeedbackService.init())

declare module '#client/core' {
  interface Texts extends SupportTexts {}
}
type SupportTexts = typeof texts
