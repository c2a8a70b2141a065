import './publishing.css'
import { directive, ObservableValue, peek, text } from '#client/core'
import { CopiedInput, DialogContent, DialogHeader, defineDialog, Field, ListSection, SwitchRow } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import { guestFrameName } from '#shared/people/guest-frame'
import { makeEmbedCode } from './embed-code'
import { findFirstView } from './first-view'
import { post, read } from './frame-messages'

interface PreviewInput {
  list: List
  publicViews: readonly ListView[]
}

/** What strangers see of a published list, as they see it: the frame knows nobody. Its address is what people hand on. */
export const PublishListPreviewDialog = defineDialog<PreviewInput>(
  'PublishListPreviewDialog',
  { size: 'extra-large', isForm: false },
  ({ list$, publicViews$ }, scope) => {
    const urls = scope.service('TavrikUrlService')
    const parts = scope.service('UiVisibilityService').getUiElements()
    const { origin } = new URL(urls.convertToPublicHref(scope.service('globals').serverUrl))
    const hasFrame = scope.service('TavrikUiDialogService').isThereEnoughSpaceForMasterAndDetails()
    const list = peek(list$)
    const view = findFirstView(scope.service('CollectionService').getView(), peek(publicViews$))

    const switches = [
      { part: parts.filters, title: text('SHARING.SHOW_FILTERS'), isShown$: ObservableValue(true) },
      { part: parts.views, title: text('SHARING.SHOW_VIEWS'), isShown$: ObservableValue(true) },
      { part: parts.workspaceLists, title: text('SHARING.SHOW_PLACE'), isShown$: ObservableValue(true) },
      { part: parts.listName, title: text('SHARING.SHOW_NAME'), isShown$: ObservableValue(true) },
    ]
    const hidden$ = scope.ComputedObservableValue(() =>
      switches.filter(({ isShown$ }) => !isShown$.getValue()).map(({ part }) => part),
    )
    const getLink = (hide: readonly string[]) =>
      urls.getPublicListUrl({
        listShortId: list.shortId as string,
        listName: list.name,
        viewShortId: view?.shortId ?? undefined,
        hide,
      })
    const firstLink = getLink([])
    const link$ = ObservableValue(firstLink)
    let frame: HTMLIFrameElement | undefined
    const tellFrame = (hiddenUiElements: readonly string[]) =>
      frame?.contentWindow &&
      post(frame.contentWindow, origin, 'UiVisibilityService.setHiddenUiElements', { hiddenUiElements })

    if (hasFrame) {
      let isThere = false
      scope.listen<MessageEvent>(window, 'message', event => {
        const url = read(event, origin, 'PublishListPreviewDialog.setUrl')?.url
        if (event.source !== frame?.contentWindow || typeof url !== 'string' || !url.startsWith(`${origin}/c/`)) return
        link$.setValue(new URL(url).href)
        // What was switched off while it was on its way.
        if (!isThere && peek(hidden$).length) tellFrame(peek(hidden$))
        isThere = true
      })
      scope.own(hidden$.onChange(tellFrame))
    } else scope.own(hidden$.onChange(hide => link$.setValue(getLink(hide))))

    const attach = directive((element: HTMLElement) => {
      frame = element as HTMLIFrameElement
      return () => {
        frame = undefined
      }
    })
    const drawCode = (label: string, code: string) => (
      <Field label={label}>
        <CopiedInput value={code} />
      </Field>
    )
    /** Where a browser knows it, such a frame gets no cookies either, not even for pictures. */
    const asStranger = { credentialless: true } as object

    return () => {
      const link = link$.getValue()
      return (
        <>
          <DialogHeader title={text('LIST_ADD_ONS.PUBLISH.PREVIEW')} />
          <div class="tavrik-publish-preview">
            <DialogContent>
              <div class="ui-form">
                {drawCode(text('LIST_ADD_ONS.PUBLISH.SHARE_LINK'), link)}
                {drawCode(text('SHARING.EMBED_CODE'), makeEmbedCode(link))}
                <ListSection header={text('SHARING.SHOW')}>
                  {switches.map(({ part, title, isShown$ }) => (
                    <SwitchRow key={part} title={title} value$={isShown$} />
                  ))}
                </ListSection>
              </div>
            </DialogContent>
            {hasFrame && (
              <iframe
                {...asStranger}
                ref={attach as never}
                name={guestFrameName}
                class="tavrik-publish-preview__frame"
                title={text('LIST_ADD_ONS.PUBLISH.PREVIEW')}
                src={firstLink}
              />
            )}
          </div>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PublishListPreviewDialog: typeof PublishListPreviewDialog
  }
}
