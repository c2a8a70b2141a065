/** The picture that keeps automatic messages out. Whoever sends has its solution checked before anything else happens. */
import { component, Html, ObservableValue, peek, text } from '#client/core'
import { Button, Input } from '#client/ui'
import type { CaptchaChallenge } from '#contract/captcha'
import { TavrikError } from '#shared/errors/errors'
import type { FormControl } from '#shared/forms/controls'
import { toHalfWidth } from '#shared/text/half-width'
import { answerIsWrong, type FormRun } from '../run/form-run'
import { Question } from './question'

/** The usual picture needs no sanitizer, which guests would have to fetch for it. */
const pictureOf = (html: string) => /^<img src="(data:image\/png;base64,[\w+/=]+)"/.exec(html)?.[1]

const digits = { inputMode: 'numeric', autocomplete: 'off' } as const

export const Captcha = component<{ run: FormRun }>('tavrikFormViewCaptchaControl', ({ run$ }, scope) => {
  const run = peek(run$)
  const store = scope.service('TavrikStore')
  const control$ = ObservableValue<FormControl>({ key: 'captcha', type: 'captcha', required: true })
  const challenge$ = ObservableValue<CaptchaChallenge | undefined>(undefined)
  const solution$ = ObservableValue('')
  const refusal$ = ObservableValue<string | undefined>(undefined)
  let asked = 0

  async function ask(): Promise<void> {
    const question = ++asked
    try {
      const challenge = await store.getCaptchaChallenge()
      if (question === asked) challenge$.setValue(challenge)
    } catch (error) {
      console.error('No captcha could be loaded', error)
      if (question === asked) refusal$.setValue(text('FORM.CAPTCHA_FAILED'))
    }
  }
  async function renew(): Promise<void> {
    solution$.setValue('')
    refusal$.setValue(undefined)
    await ask()
  }
  void ask()

  scope.own(
    ObservableValue.stream([challenge$, solution$], (challenge, typed) => {
      const solution = toHalfWidth(typed).trim()
      run.captcha$.setValue(challenge && solution ? { key: challenge.key, solution } : null)
    }),
  )
  scope.own(() => run.captcha$.setValue(null))
  scope.own(
    run.onBeforeSubmit(
      async entry => {
        const solved = peek(run.captcha$)
        try {
          if (!solved) {
            refusal$.setValue(text('FORM.ANSWER_MISSING'))
            throw answerIsWrong
          }
          await store.validateCaptchaSolution(solved)
          return entry
        } catch (error) {
          const { key } = TavrikError.from(error)
          if (key !== 'HASH_INVALID' && key !== 'TIMESTAMP_INVALID') throw error
          // One that was used up can't be solved any more.
          if (key === 'TIMESTAMP_INVALID') await renew()
          refusal$.setValue(text(key === 'HASH_INVALID' ? 'FORM.CAPTCHA_WRONG' : 'FORM.CAPTCHA_OVER'))
          throw answerIsWrong
        }
      },
      { isFirst: true },
    ),
  )
  const error$ = scope.ComputedObservableValue(
    () => refusal$.getValue() || (solution$.getValue().trim() ? undefined : text('FORM.ANSWER_MISSING')),
  )
  const drawPicture = (html: string | undefined) => {
    const src = pictureOf(html ?? '')
    return src ? <img src={src} alt="" /> : html && <Html html={html} />
  }
  return () => (
    <Question control$={control$} error$={error$} hint={text('CAPTCHA_CONTROL_PLACEHOLDER')}>
      <div class="tavrik-captcha">
        <span class="tavrik-captcha__picture" role="img" aria-label={text('FORM.CAPTCHA_PICTURE')}>
          {drawPicture(challenge$.getValue()?.html)}
        </span>
        <Button kind="quiet" icon="refresh" label={text('FORM.NEW_CAPTCHA')} onPress={() => void renew()} />
        <Input
          value={solution$.getValue()}
          onChange={typed => {
            refusal$.setValue(undefined)
            solution$.setValue(typed)
          }}
          label={text('SOLUTION')}
          placeholder={text('SOLUTION')}
          attributes={digits}
        />
      </div>
    </Question>
  )
})
