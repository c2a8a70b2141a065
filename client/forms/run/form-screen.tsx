/** A form on a sheet of its own, as guests see it: its pages, then the page that thanks them. */
import './form.css'
import { component, ObservableValue, peek, text } from '#client/core'
import { Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { findProblem } from '#shared/forms/controls'
import { controlsOf, type SuccessPage } from '#shared/forms/pages'
import { Branding } from './branding'
import { FormFilling } from './form-filling'
import type { FormRun, FormRunOptions } from './form-run'
import { SuccessPageView } from './success-page'

interface FormScreenProps {
  options: FormRunOptions
  successPage: SuccessPage
  /** Stands inside of another screen. */
  isInside?: boolean
  onOpened?: (run: FormRun | undefined) => void
  onSent?: (entry: ListEntry) => void
}

export const FormScreen = component<FormScreenProps>('tavrikFormScreen', props => {
  const options = peek(props.options$)
  const broken = controlsOf(options.pages).filter(findProblem)
  if (broken.length) console.error('Questions of this form can not be answered', broken)
  /** Each filling in is a screen of its own. */
  const number$ = ObservableValue(0)
  const isSent$ = ObservableValue(false)

  function take(entry: ListEntry): void {
    props.onSent(entry)
    props.onOpened(undefined)
    isSent$.setValue(true)
  }
  function restart(): void {
    number$.setValue(peek(number$) + 1)
    isSent$.setValue(false)
  }
  const draw = () => {
    if (broken.length)
      return (
        <div class="tavrik-form">
          <header class="tavrik-form__head">
            <h1>{text('FORM.INVALID.TITLE')}</h1>
          </header>
          <div class="tavrik-form__questions tavrik-form__questions--only">
            <Notice kind="warning">{text('FORM.INVALID.TEXT')}</Notice>
          </div>
        </div>
      )
    if (isSent$.getValue()) return <SuccessPageView successPage={props.successPage$.getValue()} onRestart={restart} />
    return <FormFilling key={number$.getValue()} options={options} onSent={take} onOpened={props.onOpened} />
  }
  return () => {
    const Root = props.isInside$.getValue() ? 'div' : 'main'
    return (
      <Root class="tavrik-form-page">
        <div class="tavrik-form-page__sheet">{draw()}</div>
        {!options.hideBranding && <Branding />}
      </Root>
    )
  }
})
