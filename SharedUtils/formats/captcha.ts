/** What a form can ask guests to solve before they send it. Forms hold the `key`; without one it is "tavrik". */
export const captchaOptions = {
  tavrik: {
    key: 'tavrik',
    displayString: 'Tavrik CAPTCHA',
    subTitleTranslateId: 'TAVRIK_CAPTCHA_DESCRIPTION',
    sortOrder: 1,
  },
  recaptcha: {
    key: 'recaptcha',
    displayString: 'Google reCAPTCHA',
    subTitleTranslateId: 'GOOGLE_RECAPTCHA_DESCRIPTION',
    sortOrder: 2,
  },
  none: { key: 'none', translateId: 'NO_CAPTCHA', subTitleTranslateId: 'NO_CAPTCHA_DESCRIPTION', sortOrder: 3 },
} as const
export type CaptchaKey = keyof typeof captchaOptions
