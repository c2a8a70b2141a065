import './start-page.css'
import { AccountMenu } from '#client/account'
import { component, text } from '#client/core'
import { Empty, Loaded, load, PlaceholderImage } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { normalizeStringForLink } from '#shared/text/link'
import { ListTile } from './list-tile'
import { stateLink } from './state-link'

/** Every list that this person can open, by workspace. */
export const StartPage = component('tavrikStartPage', (_, scope) => {
  const { loadWorkspaces } = scope.service('ListDirectory')
  const [router, events] = [scope.service('TavrikRouter'), scope.service('TavrikGlobalEventService')]
  const workspaces = load(scope, async () => (await loadWorkspaces()).filter(({ lists }) => lists?.length))
  const { accessToken } = scope.service('TavrikStore')
  // They also change by signing out: then nobody is left to ask for.
  const follow = () => void (accessToken().get() && workspaces.reload())
  scope.own(scope.service('ApplicationEventBus').on('tavrik-workspaces-with-lists-changed', follow))

  const drawList = (list: List) => (
    <li key={list.uuid}>
      <a class="tavrik-start-page__list" {...stateLink(router, events, 'list', { listShortId: list.shortId, listName: normalizeStringForLink(list.name) })}>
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
        <h1 class="ui-bar__title">{text('START.TITLE')}</h1>
        <span class="ui-push" />
        <AccountMenu />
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
