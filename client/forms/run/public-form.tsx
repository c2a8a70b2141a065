/** The page of a published form: all that a guest sees of the product. */
import './form.css'
import { allIdOf, component, ObservableValue, peek, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import { Notice } from '#client/ui'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { findProblem } from '#shared/forms/controls'
import { controlsOf, type FormSettings, readPages, readSuccessPage } from '#shared/forms/pages'
import { Branding } from './branding'
import { FormFilling } from './form-filling'
import type { FormRunOptions } from './form-run'
import { SuccessPageView } from './success-page'
import { tellFrame } from './tell-frame'

interface PublicFormProps {
  initialList: List
  initialListView: ListView
  initialListElements: readonly ListElement[]
  entryDefaults: NewEntry
  entryOverwrites: NewEntry
}

export const PublicForm = component<PublicFormProps>('tavrikForm', props => {
  const list = peek(props.initialList$)
  const view = peek(props.initialListView$)
  const listElements = peek(props.initialListElements$)
  const settings = view.settings as FormSettings
  const pages = readPages({ settings, list, listElements }, text)
  const isBroken = controlsOf(pages).some(findProblem)
  if (isBroken) console.error('Questions of this form can not be answered', controlsOf(pages).filter(findProblem))
  /** Each filling in is a screen of its own. */
  const number$ = ObservableValue(0)
  const isSent$ = ObservableValue(false)

  function take(entry: ListEntry): void {
    if (tavrikIsInsideAnIframe) tellFrame({ entry, list, elements: listElements, view })
    isSent$.setValue(true)
  }
  function restart(): void {
    number$.setValue(peek(number$) + 1)
    isSent$.setValue(false)
  }

  const options: FormRunOptions = {
    ...settings,
    list,
    pages,
    formViewId: allIdOf(view),
    entryDefaults: peek(props.entryDefaults$),
    entryOverwrites: peek(props.entryOverwrites$),
    waitForServerResponse: true,
  }

  const draw = () => {
    if (isBroken)
      return (
        <div class="tavrik-form">
          <header class="tavrik-form__head">
            <h1>{text('FORM.INVALID.TITLE')}</h1>
          </header>
          <div class="tavrik-form__questions">
            <Notice kind="warning">{text('FORM.INVALID.TEXT')}</Notice>
          </div>
        </div>
      )
    if (isSent$.getValue())
      return <SuccessPageView successPage={readSuccessPage(settings.successPage, text)} onRestart={restart} />
    return <FormFilling key={number$.getValue()} options={options} onSent={take} />
  }
  return () => (
    <main class="tavrik-form-page">
      <div class="tavrik-form-page__sheet">{draw()}</div>
      {!settings.hideBranding && <Branding />}
    </main>
  )
})
