import './create-resource.css'
import { clamp, sortBy } from 'es-toolkit'
import { directive, EventKeyCodes, ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  holdTypingForNextDialog,
  NothingFound,
  PlaceholderImage,
  SearchField,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import { type CreationOption, getCreationOptions } from './options'

/** Everything that can be made, at the top or in a folder. The dialog that makes it is its next page, and ends it. */
export const CreateResourceDialog = defineDialog<{ workspace?: Workspace | null }, unknown>(
  'CreateResourceDialog',
  { size: 'small', isForm: false },
  ({ workspace$ }, scope, $dialog) => {
    const query$ = ObservableValue('')
    const options$ = scope.ComputedObservableValue(() => {
      const query = query$.getValue().trim().toLowerCase()
      const options = getCreationOptions(scope, workspace$.getValue() ?? null)
      const found = options.filter(({ title, description, otherNames = '' }) =>
        [title, description, otherNames].some(words => words.toLowerCase().includes(query)),
      )
      // Enter chooses the first: that is what was named, not what only mentions it.
      return sortBy(found, [
        ({ title }) => title.toLowerCase() !== query,
        ({ title }) => !title.toLowerCase().includes(query),
      ])
    })
    /** A double click opens one page. */
    let choosing: Promise<void> | undefined
    function choose({ onSelect }: CreationOption): Promise<void> {
      choosing ??= onSelect({ containerKey: $dialog.containerKey }).finally(() => (choosing = undefined))
      return choosing
    }
    /** What Enter chooses: the first that a search finds, or the one that arrows have led to. Before both it is none. */
    const activeIndex$ = ObservableValue(-1)
    scope.own(query$.onChange(query => activeIndex$.setValue(query.trim() ? 0 : -1)))
    const active$ = scope.ComputedObservableValue(() => options$.getValue()[activeIndex$.getValue()])
    function lead(pane: HTMLElement, by: number): void {
      activeIndex$.setValue(clamp(peek(activeIndex$) + by, 0, peek(options$).length - 1))
      scope.after(0, () => pane.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' }))
    }
    const choosesByKeys = directive((pane: HTMLElement) =>
      scope.listen<KeyboardEvent>(pane, 'keydown', event => {
        if (!(event.target instanceof HTMLInputElement)) return
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
        if (step) {
          event.preventDefault()
          return lead(pane, step)
        }
        const active = peek(active$)
        if (event.keyCode !== EventKeyCodes.Enter || event.repeat || !active) return
        event.preventDefault()
        if (choosing) return
        // The focus stays in the search until the next page is there, and what is typed belongs to that one.
        const letTypingGo = holdTypingForNextDialog(event.target)
        void choose(active).finally(letTypingGo)
      }),
    )

    return () => {
      const parent = workspace$.getValue()
      const options = options$.getValue()
      return (
        <>
          <DialogHeader title={parent ? text('CREATE_IN_PARENT', { name: parent.name }) : text('BUTTONS.CREATE')} />
          <DialogContent>
            <div class="tavrik-create-resource" ref={choosesByKeys}>
              <SearchField value$={query$} autofocus />
              {!options.length && <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />}
              <div>
                {options.map(option => (
                  <button
                    key={option.title}
                    type="button"
                    class="tavrik-create-resource__option"
                    aria-current={option === active$.getValue() || undefined}
                    onClick={() => void choose(option)}
                  >
                    <span class="tavrik-create-resource__image">
                      <PlaceholderImage {...option.image} />
                    </span>
                    <span>
                      <span class="tavrik-create-resource__title">{option.title}</span>{' '}
                      <span class="ui-muted">{option.description}</span>
                    </span>
                  </button>
                ))}
              </div>
            </div>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateResourceDialog: typeof CreateResourceDialog
  }
}
