import type { Needs } from '#client/core'

/** The outside provider of captchas, for forms. */
export interface RecaptchaService {
  /** Fetches its script before it is needed. */
  preloadDependencies(): void
  /** Holds for one submission, and for a short time only. */
  getRecaptchaToken(): Promise<string>
}

declare module '#client/core' {
  interface Services {
    RecaptchaService: RecaptchaService
  }
}

export function makeRecaptchaService({
  TavrikOrganizationService,
  globals,
}: Needs<'TavrikOrganizationService' | 'globals'>): RecaptchaService {
  return {
    preloadDependencies: () =>
      void TavrikOrganizationService.initializeRecaptcha().catch(error =>
        console.error('The provider of captchas could not be loaded', error),
      ),
    async getRecaptchaToken() {
      const client = await TavrikOrganizationService.initializeRecaptcha()
      return client.execute(globals.captchaSiteKey, { action: 'form' })
    },
  }
}
