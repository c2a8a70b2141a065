/** The page of a published form: all that a guest sees of the product. */
import { allIdOf, component, peek, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { type FormSettings, readPages, readSuccessPage } from '#shared/forms/pages'
import type { FormRunOptions } from './form-run'
import { FormScreen } from './form-screen'
import { postToFrame } from './post-to-frame'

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
  const options: FormRunOptions = {
    ...settings,
    list,
    pages: readPages({ settings, list, listElements }, text),
    formViewId: allIdOf(view),
    entryDefaults: peek(props.entryDefaults$),
    entryOverwrites: peek(props.entryOverwrites$),
    waitForServerResponse: true,
  }
  return () => (
    <FormScreen
      options={options}
      successPage={readSuccessPage(settings.successPage, text)}
      onSent={entry => {
        if (tavrikIsInsideAnIframe) postToFrame({ entry, list, elements: listElements, view })
      }}
    />
  )
})
