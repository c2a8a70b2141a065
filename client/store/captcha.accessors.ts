import type { Blocks } from './building-blocks'

const makeCaptchaAccessors = ({ makeCommands }: Blocks) =>
  makeCommands('getCaptchaChallenge', 'validateCaptchaSolution')
export default makeCaptchaAccessors

declare module '#client/store' {
  interface AccessorAreas {
    captcha: ReturnType<typeof makeCaptchaAccessors>
  }
}
