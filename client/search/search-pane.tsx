import './search.css'
import type { ComponentChildren } from 'preact'
import { markText } from '#client/controls'
import {
  component,
  device,
  directive,
  EventKeyCodes,
  type Observable,
  ObservableValue,
  peek,
  text,
  uniqueName,
} from '#client/core'
import { Button, classes, Icon, Input, ScrollPane, Spinner } from '#client/ui'
import { suggestQueries } from './recent-queries'
import type { Result, Section } from './results'

interface SearchPaneProps {
  query$: ObservableValue<string>
  /** Says in the empty field what is looked for. */
  title?: string
  sections: readonly Section[]
  /** Itself, and no value of the last drawing: Enter can come right behind the last letter. */
  isSearching$: Observable<boolean>
  /** Stands in place of results that are not there. */
  placeholder?: ComponentChildren
  /** Above the results, such as what people may want before they type. */
  lead?: ComponentChildren
  /** What narrows the search: tabs, the order. */
  tools?: ComponentChildren
  /** Always the last line, below what was found. */
  last?: Result
  /** By Enter, before anything was found for it. */
  onSearch?: () => void
  /** Enter that came before the answer opens its first result. Else people want to see what they choose. */
  opensWhenFound?: boolean
  onCancel: () => void
}

/** One field and one list of what was found. The arrows lead through it while people go on typing. */
export const SearchPane = component<SearchPaneProps>('tavrikSearchPane', (props, scope) => {
  const { query$, title$, sections$, isSearching$, placeholder$, lead$, tools$, last$, onSearch, onCancel } = props
  const recent = scope.service('RecentGlobalSearchQueriesService')
  const { FOCUS_INPUT_EVENT } = scope.service('GlobalSearchService')
  const listId = uniqueName('tavrik-search')
  const idOf = ({ key }: Result) => `${listId}-${key}`

  const results$ = scope.ComputedObservableValue(() => [
    ...sections$.getValue().flatMap(({ results }) => results),
    ...(last$.getValue() ? [last$.getValue() as Result] : []),
  ])
  /** Where the arrows have led to. */
  const reached$ = ObservableValue<string | undefined>(undefined)
  const active$ = scope.ComputedObservableValue(() => {
    const results = results$.getValue()
    return results.find(({ key }) => key === reached$.getValue()) ?? (query$.getValue() ? results[0] : undefined)
  })
  let isAwaited = false
  /** By arrows that came before the answer. */
  let awaitedMoves: (1 | -1)[] = []
  /** What is still shown was found for other words. */
  const isOutdated = () => peek(query$) !== '' && peek(isSearching$) && !peek(reached$)
  scope.own(
    query$.onChange(() => {
      isAwaited = false
      awaitedMoves = []
      reached$.setValue(undefined)
    }),
  )
  scope.own(
    isSearching$.onChange(isSearching => {
      if (!isSearching && (isAwaited || awaitedMoves.length)) scope.after(0, openAwaited)
    }),
  )
  function openAwaited(): void {
    // The answer of one part can come before the next one is asked.
    if (peek(isSearching$)) return
    for (const by of awaitedMoves.splice(0)) move(by)
    const found = peek(active$)
    // A new entry is made only by whoever sees that nothing was found.
    if (isAwaited && found && found.key !== peek(last$)?.key) open(found)
    isAwaited = false
  }

  const remember = () => {
    const value = peek(query$)
    if (value) void recent.saveRecentGlobalSearchQuery({ value })
  }
  function open(result: Result): void {
    if (!result.isMore) remember()
    result.open()
  }
  function move(by: 1 | -1): void {
    if (isOutdated()) return void awaitedMoves.push(by)
    const results = peek(results$)
    const active = peek(active$)
    const present = active ? results.indexOf(active) : -1
    const next = results.at(present < 0 && by < 0 ? -1 : (present + by) % results.length)
    reached$.setValue(next?.key)
    scope.after(0, () => next && document.getElementById(idOf(next))?.scrollIntoView({ block: 'nearest' }))
  }
  function enter(): void {
    const active = peek(active$)
    if (active && !isOutdated()) open(active)
    else {
      remember()
      isAwaited = peek(props.opensWhenFound$) === true && !device.isPhone
      onSearch()
    }
  }
  const hearsKeys = directive((pane: HTMLElement) => {
    scope.listen<KeyboardEvent>(pane, 'keydown', event => {
      if (event.isComposing || !(event.target instanceof HTMLInputElement)) return
      isAwaited = false
      if (event.key === 'ArrowDown') move(1)
      else if (event.key === 'ArrowUp') move(-1)
      else if (event.keyCode === EventKeyCodes.Enter) enter()
      else return
      event.preventDefault()
    })
    scope.own(
      scope.service('ApplicationEventBus').on(FOCUS_INPUT_EVENT, () => {
        pane.querySelector<HTMLInputElement>('.tavrik-global-search-query-input')?.select()
      }),
    )
  })

  function drawRecent() {
    const suggested = suggestQueries(recent.recentGlobalSearchQueries$.getValue(), query$.getValue())
    if (!suggested.length) return null
    return (
      <div class="ui-search__recent">
        <Icon name="history" />
        {suggested.map(({ value }) => (
          <span key={value} class="ui-search__query">
            <Button kind="quiet" size="s" onPress={() => query$.setValue(value)}>
              {value}
            </Button>
            <Button
              kind="quiet"
              size="s"
              icon="x"
              label={text('SEARCH.FORGET', { query: value })}
              onPress={() => void recent.deleteRecentGlobalSearchQuery({ value })}
            />
          </span>
        ))}
        {!query$.getValue() && (
          <span class="ui-push">
            <Button kind="quiet" size="s" onPress={() => void recent.deleteAllRecentGlobalSearchQueries()}>
              {text('SEARCH.FORGET_ALL')}
            </Button>
          </span>
        )}
      </div>
    )
  }
  const drawResult = (result: Result, words: readonly string[]) => (
    // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the active one
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field hears the keys
    <div
      key={result.key}
      id={idOf(result)}
      role="option"
      aria-selected={peek(active$)?.key === result.key}
      class={classes(
        'ui-result tavrik-global-resource-search-results__result',
        result.isMuted && 'ui-muted',
        !result.sign && 'ui-result--plain',
      )}
      onClick={() => open(result)}
    >
      <span class="ui-result__sign">{result.sign}</span>
      <span class="ui-result__main">
        <span class="ui-truncate" dir="auto">
          {markText(result.title, words)}
        </span>
        {result.text && (
          <span class="ui-result__text ui-truncate" dir="auto">
            {markText(result.text, words)}
          </span>
        )}
      </span>
      {result.where && <span class="ui-result__where ui-truncate">{result.where}</span>}
      {result.end && <span class="ui-result__end">{result.end}</span>}
    </div>
  )

  return () => {
    const query = query$.getValue()
    const words = query.split(/\s+/)
    const sections = sections$.getValue().filter(({ results }) => results.length)
    const last = last$.getValue()
    const active = active$.getValue()
    return (
      <div class="ui-search" ref={hearsKeys}>
        <div class="ui-search__field">
          <Input
            value$={query$}
            icon="search"
            label={text('GLOBAL_SEARCH.SEARCH')}
            placeholder={title$.getValue() ?? text('GLOBAL_SEARCH.SEARCH')}
            autofocus={{ onMobile: true }}
            attributes={{
              class: 'tavrik-global-search-query-input',
              role: 'combobox',
              'aria-expanded': true,
              'aria-controls': listId,
              'aria-activedescendant': active && idOf(active),
              autocomplete: 'off',
              enterKeyHint: 'search',
              spellcheck: false,
            }}
          />
          {isSearching$.getValue() && <Spinner />}
          <Button kind="quiet" icon="x" label={text('UI.DIALOG.CLOSE')} onPress={() => onCancel()} />
        </div>
        {tools$.getValue()}
        <ScrollPane axis="y" class="ui-search__results">
          {drawRecent()}
          {lead$.getValue()}
          <div
            id={listId}
            role="listbox"
            aria-label={text('SEARCH.RESULTS')}
            aria-busy={isSearching$.getValue()}
            aria-owns={last && idOf(last)}
          >
            {sections.map(({ key, title, results }) => (
              // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place among options
              <div key={key} role="group" aria-label={title}>
                {title && <div class="ui-search__section">{title}</div>}
                {results.map(result => drawResult(result, words))}
              </div>
            ))}
          </div>
          {!sections.length && placeholder$.getValue()}
        </ScrollPane>
        {last && <div class="ui-search__foot">{drawResult(last, [])}</div>}
      </div>
    )
  }
})
