import './text-diff.css'
import { component } from '#client/core'
import { snippetsOf } from './snippets'

interface TextSnippetsProps {
  textBefore: string
  textAfter: string
  /** For feeds: long pieces keep their ends, and a long list of them breaks off. */
  shorten?: boolean
}

/** Shows what somebody changed in a text: removed words struck through, new ones marked. */
export const TextSnippets = component<TextSnippetsProps>(
  'tavrikUiTextSnippets',
  ({ textBefore$, textAfter$, shorten$ }, scope) => {
    const snippets$ = scope.ComputedObservableValue(() =>
      snippetsOf(textBefore$.getValue(), textAfter$.getValue(), shorten$.getValue()),
    )
    return () => (
      <span class="ui-text-diff" dir="auto">
        {snippets$.getValue().map(({ text, added, removed }, index) => {
          const Tag = added ? 'ins' : removed ? 'del' : 'span'
          return <Tag key={index}>{text}</Tag>
        })}
      </span>
    )
  },
)
