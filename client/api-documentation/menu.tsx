/** All there is to read, and a search over the titles. */
import { component, directive, ObservableValue, stateLink, tavrikIsOnMobilePhone } from '#client/core'
import { ScrollPane, SearchField } from '#client/ui'
import { apiDocumentationData } from './content/documentation'
import { methodColors } from './method-colors'
import { apiDocumentationOverviewPages } from './written/overview-pages'

interface Row {
  title: string
  method?: string
  /** Stands there in place of an absent title. */
  href?: string
  state: { name: string; params: Record<string, string> }
}
interface Section {
  title: string
  rows: readonly Row[]
  /** What the group says of itself; it goes with the group, whatever is searched for. */
  overview?: Row
}

const sections: readonly Section[] = [
  {
    title: 'Overview',
    rows: apiDocumentationOverviewPages.map(({ id: page, title }) => ({
      title,
      state: { name: 'apiDocumentation.overview', params: { page } },
    })),
  },
  ...apiDocumentationData.groups.map(({ id: group, title, description, routes }) => ({
    title,
    rows: routes.map(route => ({
      title: route.title,
      method: route.request.method,
      href: route.href,
      state: { name: 'apiDocumentation.route', params: { group, route: route.id } },
    })),
    ...(description && {
      overview: { title: 'Overview', state: { name: 'apiDocumentation.route', params: { group, route: 'overview' } } },
    }),
  })),
  {
    title: 'Data Types',
    rows: apiDocumentationData.types.map(({ id: typeId, title }) => ({
      title,
      state: { name: 'apiDocumentation.type', params: { typeId } },
    })),
  },
]

/** With `!` before it: all others. */
function matches(title: string, query: string): boolean {
  const [isOther, words] = query.startsWith('!') ? [true, query.slice(1)] : [false, query]
  return title.toLowerCase().includes(words.trim().toLowerCase()) !== isOther
}

/** In milliseconds, until the row of a new address is marked. */
const markTime = 100

export const DocumentationMenu = component('tavrikApiDocumentationMenu', (_, scope) => {
  const query$ = ObservableValue('')
  const urls = scope.service('TavrikUrlService')
  // Deep links lead to rows that nobody has scrolled to.
  const followsAddress = directive((menu: HTMLElement) => {
    const show = () =>
      scope.after(markTime, () => menu.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' }))
    if (tavrikIsOnMobilePhone) return undefined
    show()
    return urls.state$.onChange(show)
  })

  const renderRow = ({ title, method, href, state }: Row) => (
    <a key={Object.values(state.params).join('/')} {...stateLink(scope, state, { class: 'ui-nav-row' })}>
      <span class="ui-truncate">{title || href}</span>
      {method && (
        <span class="tavrik-api__method ui-push" data-color={methodColors[method]}>
          {method}
        </span>
      )}
    </a>
  )
  return () => {
    const query = query$.getValue()
    const shown = sections
      .map(section => ({ ...section, rows: section.rows.filter(({ title }) => matches(title, query)) }))
      .filter(({ rows }) => rows.length)
    return (
      <nav class="tavrik-api__menu" aria-label="Contents" ref={followsAddress}>
        <SearchField value$={query$} placeholder="Search API..." />
        <ScrollPane axis="y">
          {shown.map(({ title, rows, overview }) => (
            <section key={title}>
              <h2 class="ui-nav-label">{title}</h2>
              {overview && renderRow(overview)}
              {rows.map(renderRow)}
            </section>
          ))}
          {!shown.length && <p class="ui-nav-label">Nothing is called “{query}”</p>}
        </ScrollPane>
      </nav>
    )
  }
})
