import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  getCaptchaChallenge: () => tavrikFetch('POST captcha/challenges'),
  validateCaptchaSolution: params => tavrikFetch('POST captcha/solutions', params).then(() => null),
}))
