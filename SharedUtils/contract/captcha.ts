/** The picture puzzle that a guest solves before a form takes their answers. */
import { commands, requests, string, type } from '#contract/define'

export interface CaptchaChallenge {
  key: string
  /** The picture, as markup. */
  html: string
}

const solved = { key: string, solution: { type: 'string', isSecret: true } } as const

export const captchaRequests = requests({
  'POST captcha/challenges': { isOpenToGuests: true, answer: type<CaptchaChallenge>() },
  /** Does not use the solution up: it comes again in the headers of the submission. */
  'POST captcha/solutions': { isOpenToGuests: true, body: solved, answer: type<void>() },
})

export const captchaCommands = commands({
  getCaptchaChallenge: { result: type<CaptchaChallenge>() },
  /** Rejects a wrong one, with a message for people. */
  validateCaptchaSolution: { params: solved, result: type<null>() },
})

declare module '#contract/define' {
  interface Requests extends CaptchaRequests {}
  interface Commands extends CaptchaCommands {}
}
type CaptchaRequests = typeof captchaRequests
type CaptchaCommands = typeof captchaCommands
