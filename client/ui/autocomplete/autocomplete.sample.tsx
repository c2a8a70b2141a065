import { component, directive, placeCaretAtEndOfContentEditableElement } from '#client/core'
import { makeAutocomplete } from './autocomplete'
import type { Suggestion } from './suggestion-menu'

export const title = 'Suggestions while writing'

const people = ['Elif Demir', 'Jonas Weber', 'Lea Fischer', 'Mara Lindqvist', 'Priya Nair', 'Tom Baker']

const Comment = component('sampleMention', (_, scope) => {
  const suggests = directive((element: HTMLElement) => {
    Object.assign(element, { contentEditable: 'plaintext-only', role: 'textbox', ariaLabel: 'Comment' })
    const getSuggestions = ({ text }: { text: string }): Suggestion[] => {
      const query = /@([\w ]*)$/.exec(text)
      if (!query) return []
      return people
        .filter(name => name.toLowerCase().includes((query[1] ?? '').toLowerCase()))
        .map(name => ({
          key: name,
          title: name,
          subtitle: 'Fernhill Studio',
          user: { name },
          characterIndexForPositioning: query.index,
          onSelect() {
            element.textContent = `${text.slice(0, query.index)}@${name} `
            placeCaretAtEndOfContentEditableElement(element)
          },
        }))
    }
    const { destroy } = makeAutocomplete(scope, { element, getSuggestions })
    return destroy
  })
  return () => <div ref={suggests} class="ui-input" style="display: block; padding-block: 6px" />
})

export const states = { 'Write an @ and a name': () => <Comment /> }
