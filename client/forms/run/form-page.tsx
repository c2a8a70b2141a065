/** One page of a form: its questions, and the button that leads on. */
import './form.css'
import { uniq } from 'es-toolkit'
import { Fragment } from 'preact'
import {
  component,
  directive,
  joinNames,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { arrowStepOf, Button, dialogAround, Form, holdBackButton, makeForm, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { findNextStep, findVisibleControls } from '#shared/forms/answers'
import { type FormPage, isLastOf } from '#shared/forms/pages'
import { findRole } from '#shared/people/roles'
import { Captcha } from '../controls/captcha'
import { ControlFrame, openAhead } from '../controls/control-frame'
import type { Cover } from './cover'
import type { FormRun } from './form-run'
import { Progress } from './progress'

interface FormPageViewProps {
  run: FormRun
  page: FormPage
  onSent: (entry: ListEntry) => void
}

/** Enter leads from line to line, and from the last one to the button. Arrows do so where an answer has no use for them. */
function focusNext(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
  const { target, currentTarget: page } = event
  if (event.isComposing || event.defaultPrevented || !(target instanceof HTMLElement)) return
  const isLine = target instanceof HTMLInputElement && !['checkbox', 'radio', 'range', 'file'].includes(target.type)
  const by = event.key === 'Enter' && isLine ? 1 : arrowStepOf(event, target)
  if (!by) return
  const stops = [
    ...page.querySelectorAll<HTMLElement>('input:not([type=file]), textarea, select, button, [contenteditable=true]'),
  ].filter(stop => stop === target || (stop.tabIndex >= 0 && stop.offsetParent))
  const place = stops.indexOf(target)
  const next = place < 0 ? undefined : stops[place + by]
  if (!next && event.key !== 'Enter') return
  event.preventDefault()
  // Between the last answer and the button that leads on stands the one that leads back.
  const leadsOn = event.key === 'Enter' && next?.closest('.tavrik-form__foot')
  const stop = leadsOn ? stops.at(-1) : next
  stop?.focus()
}

const firstAnswer = 'input:not([type=file]), textarea'
/** People type as soon as a page has opened, which may be before its first question has loaded. */
function focusFirst(questions: HTMLElement): Stop {
  const isFree = () => {
    const { activeElement } = document
    return !activeElement || !(activeElement as HTMLElement).offsetParent || activeElement.contains(questions)
  }
  const focus = () => {
    const first = questions.querySelector<HTMLElement>(`:scope > :first-child :is(${firstAnswer})`)
    if (!first && isFree()) return
    watcher.disconnect()
    if (isFree()) first?.focus()
  }
  const watcher = new MutationObserver(focus)
  watcher.observe(questions, { childList: true, subtree: true })
  focus()
  return () => watcher.disconnect()
}

/** Below more of them, what stands above the first is out of sight. */
const fewQuestions = 4

export const FormPageView = component<FormPageViewProps>('tavrikFormPage', ({ run$, page$, onSent }, scope) => {
  const run = peek(run$)
  const page = peek(page$)
  const { list, pages } = run.options
  const form = makeForm(scope)
  const Cover$ = ObservableValue<typeof Cover | undefined>(undefined)
  if (list.coverImageId)
    void import('./cover').then(
      file => Cover$.setValue(file.Cover),
      error => console.error('The picture of a form could not be shown', error),
    )
  const visible$ = scope.ComputedObservableValue(() => findVisibleControls(page, run.holds$.getValue()))
  const submits$ = scope.ComputedObservableValue(
    () => findNextStep(page, pages, run.holds$.getValue()).type === 'submit',
  )
  const isFirst = peek(run.opened$).length === 1
  /** The user may have gone back from it. Its captcha is theirs to solve again then, all else stays. */
  const isOpen$ = scope.DistinctObservableValue(() => run.opened$.getValue().includes(page))
  function eachTimeItOpens(begin: (visit: Scope) => void): Stop {
    let visit: Scope | undefined
    return isOpen$.stream(isOpen => {
      visit?.end()
      visit = isOpen ? scope.child('open page') : undefined
      if (visit) begin(visit)
    })
  }
  // Members have their own role there, even where strangers may do more. “Closed” would send them to look elsewhere.
  const takesOthers =
    !scope.service('AuthenticationService').isGuest() &&
    findRole(list.publicAccess?.roleId)?.permissions.includes('createListEntries')
  // Whoever goes back in the browser means the page before, and not to leave what they wrote. A dialog sees to it itself.
  if (!isFirst && !dialogAround(scope))
    scope.own(
      eachTimeItOpens(visit =>
        holdBackButton(visit, async () => {
          run.goBack()
          return peek(isOpen$)
        }),
      ),
    )

  // A page that was just loaded is read first, and on phones a keyboard would cover it.
  const takesFocus =
    !tavrikIsOnMobile && (!isFirst || dialogAround(scope))
      ? directive((questions: HTMLElement) =>
          eachTimeItOpens(visit => {
            const focus = () => visit.own(focusFirst(questions))
            if (questions.offsetParent) focus()
            else {
              // One that comes again is still hidden now.
              const frame = requestAnimationFrame(focus)
              visit.own(() => cancelAnimationFrame(frame))
            }
          }),
        )
      : undefined

  async function goOn(): Promise<void> {
    if (!form.check()) return
    const entry = await run.goOn(page)
    if (entry) onSent(entry)
    // A wrong answer that only sending has shown.
    else if (!peek(form.isValid$)) form.check()
  }
  const nameButton = () =>
    page.submitButtonText || text(submits$.getValue() || isLastOf(pages, page) ? 'FORM.SUBMIT' : 'FORM.NEXT')

  const drawClosed = () => <Notice kind="warning">{text(takesOthers ? 'CONTROLS.NOT_ALLOWED' : 'FORM.CLOSED')}</Notice>
  const drawDuplicates = () => {
    const { entries, total } = run.duplicates$.getValue()
    if (!total || !submits$.getValue()) return null
    const titles = entries.slice(0, 3).flatMap(({ displayString }) => displayString || [])
    return (
      <Notice kind="warning">
        {text('FORM.DUPLICATES_FOUND', { count: total })}
        {titles.length > 0 && <span dir="auto"> ({joinNames(titles)})</span>}
      </Notice>
    )
  }

  return () => {
    const Picture = Cover$.getValue()
    // Pages behind this one stay on the screen, unseen.
    const failure = run.opened$.getValue().at(-1) === page && run.failure$.getValue()
    const isClosed = isFirst && run.isClosed$.getValue()
    return (
      <Form of={form}>
        {/* "Done" on a bar over the keyboard would read as if it sent the answers. */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the lines inside */}
        <div class="tavrik-form" tavrik-mobile-accessory-bar="false" onKeyDown={focusNext as never}>
          {Picture && <Picture imageId={list.coverImageId as number} />}
          <header class="tavrik-form__head">
            {page.title && <h1 dir="auto">{page.title}</h1>}
            {page.text && <p dir="auto">{page.text}</p>}
          </header>
          <Progress progress$={run.progress$} />
          <div class="tavrik-form__questions" ref={takesFocus}>
            {isClosed && drawClosed()}
            {visible$.getValue().map(control => (
              <ControlFrame key={control.key} control={control} entry$={run.entry$} />
            ))}
            {run.asksForCaptcha && isOpen$.getValue() && submits$.getValue() && <Captcha key="captcha" run={run} />}
            {drawDuplicates()}
            {isClosed && visible$.getValue().length > fewQuestions && drawClosed()}
            {failure && (
              <Notice kind="error" isAnswer>
                {failure.split('\n').map((line, index) => (
                  <Fragment key={line}>
                    {index > 0 && <br />}
                    {line}
                  </Fragment>
                ))}
              </Notice>
            )}
          </div>
          <footer class="tavrik-form__foot">
            {!isFirst && (
              <Button kind="quiet" size="l" onPress={run.goBack}>
                {text('FORM.BACK')}
              </Button>
            )}
            <span class="ui-push" />
            <Button
              kind="primary"
              size="l"
              disabled={isClosed}
              isBusy={run.isBusy$.getValue()}
              onPress={() => void goOn()}
            >
              {nameButton()}
            </Button>
          </footer>
        </div>
      </Form>
    )
  }
})

interface FormPagesProps extends Omit<FormPageViewProps, 'page'> {}

/** All pages that the user has seen. Those that aren't on show keep what they hold, such as picked files. */
export const FormPages = component<FormPagesProps>('tavrikFormPages', ({ run$, onSent }, scope) => {
  const run = peek(run$)
  const stop = scope.own(
    run.entry$.onChange(() => {
      stop()
      openAhead(scope, run.options.pages)
    }),
  )
  const seen$ = ObservableValue<readonly FormPage[]>([])
  scope.own(run.opened$.stream(opened => seen$.setValue(uniq([...peek(seen$), ...opened]))))
  return () => {
    const shown = run.opened$.getValue().at(-1)
    return (
      <>
        {seen$.getValue().map(page => (
          <div key={page.key} class="tavrik-form-step" hidden={page !== shown}>
            <FormPageView run={run} page={page} onSent={onSent} />
          </div>
        ))}
      </>
    )
  }
})
