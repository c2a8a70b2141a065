/**
 * Menu, page and what was opened from it stand side by side. The address says which page is open; what stands beside it
 * goes with it.
 */
import './api-documentation.css'
import { carryOut, component, ObservableValue, peek, tavrikIsOnMobilePhone } from '#client/core'
import { RichText } from '#client/rich-text'
import { Button, Chip, Icon, ScrollPane } from '#client/ui'
import { textTypes } from '#shared/constants/data-model/fields'
import { type ApiGroup, type ApiResponse, type ApiRoute, apiDocumentationData } from './content/documentation'
import { DetailsPane, detailsOfType, findType, MessageParts, type OpenDetails } from './details'
import { DocumentationMenu } from './menu'
import { methodColors } from './method-colors'
import { apiDocumentationOverviewPages } from './written/overview-pages'

const isMessage = ({ request }: ApiRoute) => Boolean(request.headers || request.data)
const toneOf = (statusCode: string) => (statusCode < '300' ? 'green' : statusCode < '500' ? 'orange' : 'red')

/** The example of an error holds its name. */
const nameOfError = ({ statusCode, exampleRendered }: ApiResponse): string | undefined =>
  statusCode >= '400' && exampleRendered ? JSON.parse(exampleRendered).error.name : undefined

/** `:name` in an address is to be filled in. */
const Address = ({ href }: { href: string }) => (
  <code>{href.split(/(:\w+)/).map(piece => (piece.startsWith(':') ? <var key={piece}>{piece}</var> : piece))}</code>
)

export const DocumentationPage = component('tavrikApiDocumentation', (_, scope) => {
  const urls = scope.service('TavrikUrlService')
  const users = scope.service('AuthenticationService')
  const [first] = apiDocumentationOverviewPages
  if (!tavrikIsOnMobilePhone && first && peek(urls.state$).name === 'apiDocumentation')
    carryOut(
      urls.goToState({
        name: 'apiDocumentation.overview',
        params: { page: first.id },
        options: { location: 'replace' },
      }),
    )

  /** The last one is seen. */
  const opened$ = ObservableValue<readonly OpenDetails[]>([])
  scope.own(urls.state$.onChange(() => opened$.setValue([])))
  const open = (details: OpenDetails) => opened$.setValue([details])
  function openType(typeId: string): void {
    const type = findType(typeId)
    if (type) opened$.setValue([...peek(opened$), detailsOfType(type)])
  }

  const renderRow = (name: string, words: string, more: string, details: OpenDetails, statusCode?: string) => (
    <button
      key={name}
      type="button"
      class="tavrik-api__row"
      aria-expanded={opened$.getValue()[0]?.title === details.title}
      onClick={() => open(details)}
    >
      <span class="tavrik-api__name">
        {statusCode && <span class="ui-dot" data-color={toneOf(statusCode)} />}
        <code>{name}</code>
      </span>
      <span class="tavrik-api__words">
        {words}
        {more && <span class="ui-small ui-muted">{more}</span>}
      </span>
      <Icon name="chevron-right" />
    </button>
  )

  const renderRoute = (group: ApiGroup, route: ApiRoute) => {
    const { request, parameters = [], responses, title, href } = route
    const facts = ({ type, required, value }: (typeof parameters)[number]) =>
      [type, required ? 'required' : 'optional', value && `for example ${value}`].filter(Boolean).join(' · ')
    return (
      <>
        <p class="ui-muted">{group.title}</p>
        <h2 class="tavrik-api__title">{title || `${request.method} ${href}`}</h2>
        <p class="tavrik-api__address">
          <Chip color={methodColors[request.method]}>{request.method}</Chip>
          <Address href={href} />
        </p>
        {parameters.length > 0 && <h3 class="ui-subheading">URI parameters</h3>}
        {parameters.map(parameter =>
          renderRow(parameter.name, parameter.description, facts(parameter), {
            title: `Parameter: ${parameter.name}`,
            parameter,
          }),
        )}
        {isMessage(route) && <h3 class="ui-subheading">Request</h3>}
        {isMessage(route) &&
          renderRow(request.method, 'Headers and body', '', { title: `${request.method} Request`, message: request })}
        <h3 class="ui-subheading">Responses</h3>
        {responses.map(response => {
          const { statusCode, description = nameOfError(response) ?? 'What was asked for' } = response
          return renderRow(
            statusCode,
            description,
            '',
            { title: `Response ${statusCode}`, message: response },
            statusCode,
          )
        })}
      </>
    )
  }

  const renderPage = () => {
    const { name, params = {} } = urls.state$.getValue()
    if (name === 'apiDocumentation.overview') {
      const page = apiDocumentationOverviewPages.find(({ id }) => id === params.page)
      return (
        page && (
          <>
            <h2 class="tavrik-api__title">{page.title}</h2>
            <RichText text={page.text} textType={textTypes.MARKDOWN} />
          </>
        )
      )
    }
    if (name === 'apiDocumentation.type') {
      const type = findType(String(params.typeId))
      return (
        type && (
          <>
            <p class="ui-muted">Data Types</p>
            <h2 class="tavrik-api__title">{type.title}</h2>
            <MessageParts message={type} openType={openType} />
          </>
        )
      )
    }
    const group = apiDocumentationData.groups.find(({ id }) => id === params.group)
    if (group?.description && params.route === 'overview')
      return (
        <>
          <h2 class="tavrik-api__title">{group.title}</h2>
          <RichText text={group.description} textType={textTypes.MARKDOWN} />
        </>
      )
    const route = group?.routes.find(({ id }) => id === params.route)
    return group && route && renderRoute(group, route)
  }

  const leave = () => carryOut(urls.goToState({ name: users.isGuest() ? 'start' : 'index' }))
  return () => {
    const { name, params = {} } = urls.state$.getValue()
    const opened = opened$.getValue()
    const details = opened.at(-1)
    const isAtMenu = name === 'apiDocumentation'
    return (
      <main class="tavrik-api" data-shows={details ? 'details' : isAtMenu ? 'menu' : 'page'}>
        <section class="ui-sheet tavrik-api__sheet">
          <header class="ui-bar ui-bar--line">
            {!isAtMenu && (
              <Button
                kind="quiet"
                icon="chevron-left"
                label="Contents"
                class="tavrik-api__back"
                onPress={() => void urls.goToState({ name: 'apiDocumentation' })}
              />
            )}
            <h1 class="ui-bar__title">API Documentation</h1>
            <span class="ui-push">
              <Button kind="quiet" icon="x" label="Close" onPress={leave} />
            </span>
          </header>
          <div class="tavrik-api__columns">
            <DocumentationMenu />
            <ScrollPane axis="y" class="tavrik-api__page" key={Object.values(params).join('/')}>
              <article>{renderPage()}</article>
            </ScrollPane>
          </div>
        </section>
        {details && (
          <DetailsPane
            details={details}
            hasOthers={opened.length > 1}
            openType={openType}
            onBack={() => opened$.setValue(opened.slice(0, -1))}
            onClose={() => opened$.setValue([])}
          />
        )}
      </main>
    )
  }
})
