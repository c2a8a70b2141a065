import { module } from '#client/core'
import { makeRecaptchaService } from './recaptcha-service'

export default module('tavrik.recaptcha').factory(
  'RecaptchaService',
  ['TavrikOrganizationService', 'globals'],
  makeRecaptchaService,
)
