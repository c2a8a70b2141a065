import type { FunctionComponent } from 'preact'
import { component, ObservableValue } from '#client/core'
import { loadAreas } from '../run/form-run'

/** Signs that markdown gives a meaning. A text without them needs no reader of markdown, which is large. */
const hasMarkup = /[*_`#<>[\]|~$!\\]|^\s*(\d+\.|[-+])\s|https?:|\n/m

/** A text that people wrote in markdown. */
export const MarkdownText = component<{ text: string }>('tavrikFormMarkdown', ({ text$ }, scope) => {
  const Rich$ = ObservableValue<FunctionComponent<{ text: string; textType: 'markdown' }> | undefined>(undefined)
  const load = async () => {
    const [{ RichText }] = await Promise.all([import('#client/rich-text'), loadAreas(scope)])
    Rich$.setValue(RichText as never)
  }
  scope.own(text$.stream(text => void (hasMarkup.test(text) && load())))
  return () => {
    const Rich = Rich$.getValue()
    const text = text$.getValue()
    return Rich && hasMarkup.test(text) ? <Rich text={text} textType="markdown" /> : <p dir="auto">{text}</p>
  }
})
