import { followPermission, uploadIntoSettings } from '#client/controls'
import { component, peek, text } from '#client/core'
import { textTypes } from '#shared/constants/data-model/fields'
import type { WikiController } from './wiki-controller'
import { WikiText, type WrittenText } from './wiki-text'

/** What a wiki opens with: a text of the view itself. */
export const WikiLandingPage = component<{ wiki: WikiController }>('tavrikWikiViewLandingPage', ({ wiki$ }, scope) => {
  const { settings$, view, list$, onLeaveText } = peek(wiki$)
  const canEdit$ = followPermission(scope, peek(list$), 'updateListViews')
  const stored$ = scope.ComputedObservableValue(
    (): WrittenText => settings$.getValue().mainTextData ?? { text: '', textType: textTypes.MARKDOWN },
  )
  const save = async ({ text: written, textType }: WrittenText) => {
    const before = peek(settings$).mainTextData
    view.extendSettings({ mainTextData: { text: written, textType } })
    try {
      await view.save()
    } catch (error) {
      view.extendSettings({ mainTextData: before })
      throw error
    }
  }
  const upload = uploadIntoSettings(scope)
  return () => (
    <WikiText
      stored={stored$.getValue()}
      canEdit={canEdit$.getValue()}
      onSave={save}
      onLeave={onLeaveText}
      title={list$.getValue().name}
      placeholder={text('WIKI_VIEW.WRITE_LANDING_PAGE')}
      tools={<span class="ui-push" />}
      head={
        <h1 class="tavrik-wiki__title" dir="auto">
          {list$.getValue().name}
        </h1>
      }
      upload={upload}
      list={list$.getValue()}
    />
  )
})
