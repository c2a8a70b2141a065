import './print-preview.css'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, Checkbox, DialogHeader, Notice, Spinner } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { makeEntryHtml } from './entry-html'
import { fillFrame } from './fill-frame'

interface PrintPreviewProps {
  list: List
  listEntries: readonly ListEntry[]
  /** Of so many that were chosen. */
  total?: number
}

/** Entries as they will stand on paper. */
export const PrintPreview = component<PrintPreviewProps>('tavrikPrintPreview', (props, scope) => {
  const list = peek(props.list$)
  const listEntries = peek(props.listEntries$)
  const total = peek(props.total$) ?? listEntries.length
  const [only] = listEntries
  const title = (listEntries.length === 1 && only?.displayString) || list.name
  const names = { ...scope.service('AppRules').getTranslateValues({ list }), name: title }
  const toasts = scope.service('ToastService')
  const exportListEntryToHtml = makeEntryHtml(scope.service('Injector'))
  const canComment = !scope.service('AuthenticationService').isGuest()
  const includeComments$ = ObservableValue(canComment)
  /** Each build has a frame of its own. */
  const build$ = ObservableValue(0)
  const isReady$ = ObservableValue(false)
  const hasFailed$ = ObservableValue(false)
  let exportIframe: HTMLIFrameElement | undefined

  async function generateExportHTML(frame: HTMLIFrameElement): Promise<void> {
    const options = { includeComments: peek(includeComments$) }
    const isOutdated = () => exportIframe !== frame || scope.isEnded
    try {
      const parts = await Promise.all(listEntries.map(listEntry => exportListEntryToHtml({ list, listEntry, options })))
      if (isOutdated()) return
      await fillFrame(frame, title, parts.join(''))
      if (!isOutdated()) isReady$.setValue(true)
    } catch (error) {
      if (isOutdated()) return
      console.error(error)
      hasFailed$.setValue(true)
      const message = describeError(TavrikError.from(error)) || 'Failed to print.'
      toasts.create({ type: 'error', message, showOkayButton: true, timeout: 'reading' })
    }
  }
  const build = () => {
    isReady$.setValue(false)
    hasFailed$.setValue(false)
    build$.setValue(peek(build$) + 1)
  }
  scope.own(includeComments$.onChange(build))
  const fills = directive((frame: HTMLIFrameElement) => {
    exportIframe = frame
    void generateExportHTML(frame)
  })

  function printExportedHTML(): void {
    const view = exportIframe?.contentWindow
    if (!view) return
    // The name of the print job.
    const before = document.title
    document.title = title
    view.focus()
    view.print()
    document.title = before
  }

  return () => {
    const isReady = isReady$.getValue()
    const hasFailed = hasFailed$.getValue()
    return (
      <>
        <DialogHeader
          title={text('PRINT.TITLE', names)}
          submit={
            <Button kind="primary" icon="printer" disabled={!isReady} onPress={printExportedHTML}>
              {text('LIST_SETTINGS_DIALOG.ACTIONS.PRINT')}
            </Button>
          }
        />
        <div class="tavrik-print">
          <header class="ui-bar tavrik-print__bar">
            {canComment && <Checkbox value$={includeComments$}>{text('PRINT.WITH_COMMENTS')}</Checkbox>}
            <span class="ui-push" />
            <span class="ui-count">{text('ENTRY_COUNT', { ...names, count: listEntries.length })}</span>
          </header>
          {listEntries.length < total && (
            <div class="tavrik-print__cut">
              <Notice kind="warning">
                {text('EXPORT_LIST_DIALOG.CUT', { ...names, shown: listEntries.length, count: total })}
              </Notice>
            </div>
          )}
          <div class="tavrik-print__pages" aria-busy={!isReady && !hasFailed}>
            <iframe key={build$.getValue()} ref={fills} title={text('PRINT.PREVIEW')} />
            {!isReady && !hasFailed && (
              <span class="tavrik-print__wait">
                <Spinner /> {text('PRINT.PREPARING')}
              </span>
            )}
            {hasFailed && (
              <span class="tavrik-print__wait">
                <Button icon="refresh" onPress={build}>
                  {text('BUTTONS.TRY_AGAIN')}
                </Button>
              </span>
            )}
          </div>
        </div>
      </>
    )
  }
})
