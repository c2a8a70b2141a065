import './start-page.css'
import { AccountMenu } from '#client/account'
import { component, peek, stateLink, text } from '#client/core'
import { Button, Empty, Loaded, type Loading, PlaceholderImage } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { ListTile } from './list-tile'

/** Every list that this person can open, by workspace; with a workspace, those in it and below it. */
export const StartPage = component<{ initialWorkspace?: Workspace }>('tavrikStartPage', ({ initialWorkspace$ }, scope) => {
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const urls = scope.service('TavrikUrlService')
  const { getParams } = scope.service('NavigationBarParameterService')
  const { isGuest } = scope.service('AuthenticationService')
  const top = peek(initialWorkspace$)
  const state$ = scope.ComputedObservableValue((): Loading<Workspace[]> => {
    const held = top ? cache.getWorkspaceAndDescendents({ workspaceId: top.id ?? Number.NaN }) : cache.workspaces$.getValue()
    const value = (top && !held.length ? [top] : held).filter(({ lists }) => lists?.length)
    const error = cache.failure$.getValue()
    if (!value.length && cache.isLoading$.getValue()) return { at: 'loading' }
    return !value.length && error ? { at: 'failed', error } : { at: 'loaded', value }
  })
  const workspaces = { state$, reload: cache.reload, setValue: () => {} }

  const drawList = (list: List) => (
    <li key={list.uuid}>
      <a class="tavrik-start-page__list" {...stateLink(scope, urls.getResourceState({ list }))}>
        <ListTile list={list} size="l" />
        <span class="tavrik-start-page__names">
          <span class="ui-truncate" dir="auto">
            {list.name}
          </span>
          {list.description && (
            <span class="tavrik-start-page__description ui-truncate" dir="auto">
              {list.description}
            </span>
          )}
        </span>
      </a>
    </li>
  )
  const drawWorkspace = ({ uuid, name, lists = [] }: Workspace) => (
    <section key={uuid} aria-labelledby={`workspace-${uuid}`}>
      <h2 id={`workspace-${uuid}`} class="tavrik-start-page__workspace" dir="auto">
        {name}
      </h2>
      <ul class="tavrik-start-page__lists">{lists.toSorted((one, other) => one.sortOrder - other.sortOrder).map(drawList)}</ul>
    </section>
  )

  return () => (
    <main class="ui-sheet">
      <header class="ui-bar ui-bar--line">
        <span class="ui-path">
          {top &&
            !isGuest() && [
              <a key="up" {...stateLink(scope, { name: 'index' })}>
                {text('NAVIGATION.HOME')}
              </a>,
              ' / ',
            ]}
          <h1 class="ui-bar__title" dir="auto">
            {top ? getParams().title : text('START.TITLE')}
          </h1>
        </span>
        <span class="ui-push" />
        {isGuest() ? <Button onPress={() => void urls.goToState({ name: 'login' })}>{text('ROUTES.SIGN_IN')}</Button> : <AccountMenu />}
      </header>
      <div class="ui-scroll tavrik-start-page">
        <Loaded
          of={workspaces}
          empty={<Empty image={<PlaceholderImage resourceType="workspace" />} title={text('START.EMPTY.TITLE')} text={text('START.EMPTY.TEXT')} />}
        >
          {found => found.map(drawWorkspace)}
        </Loaded>
      </div>
    </main>
  )
})
