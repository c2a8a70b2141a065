/**
 * The gallery: categories and search at the start, the templates beside them, and the open one as a sheet at the end. The
 * address says which category and which template are open.
 */
import './templates.css'
import { debounce } from 'es-toolkit'
import {
  carryOut,
  component,
  type Observable,
  ObservableValue,
  peek,
  stateLink,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, Count, Cover, Empty, Icon, iconOf, NothingFound, ScrollPane, SearchField } from '#client/ui'
import type { Template, TemplateCategory } from '#contract/templates'
import { TemplateDetails } from './template-details'
import type { TemplateData } from './templates-service'

/** In milliseconds without a key. */
const searchPause = 100

const matches = ({ name, description }: Template, query: string) =>
  [name, description].some(words => words.toLowerCase().includes(query))

export const TemplatesPage = component<{ templateData: TemplateData }>(
  'tavrikTemplatesPage',
  ({ templateData$ }, scope) => {
    const urls = scope.service('TavrikUrlService')
    const titles = scope.service('TavrikTitleService')
    const users = scope.service('AuthenticationService')
    titles.setTitle(() => text('NAVIGATION.TEMPLATES'))
    scope.own(() => titles.setTitle())

    const [first] = peek(templateData$).categories
    if (!tavrikIsOnMobilePhone && first && peek(urls.state$).name === 'templates')
      carryOut(
        urls.goToState({
          name: 'templates.categories',
          params: { categoryId: first.id },
          options: { location: 'replace' },
        }),
      )

    const filterQuery$ = ObservableValue('')
    const query$ = ObservableValue('')
    const search = debounce(() => query$.setValue(peek(filterQuery$).trim().toLowerCase()), searchPause)
    scope.own(filterQuery$.onChange(search))
    scope.own(() => search.cancel())
    function clearSearch(): void {
      filterQuery$.setValue('')
      query$.setValue('')
    }

    const params$ = scope.ComputedObservableValue(() => urls.state$.getValue().params)
    const category$: Observable<TemplateCategory | undefined> = scope.ComputedObservableValue(() =>
      templateData$.getValue().categories.find(({ id }) => String(id) === params$.getValue().categoryId),
    )
    const template$: Observable<Template | undefined> = scope.ComputedObservableValue(() =>
      templateData$.getValue().templates.find(({ id }) => String(id) === params$.getValue().templateId),
    )
    // A category shows all that is in it.
    scope.own(category$.onChange(category => category && clearSearch()))

    const shown$ = scope.ComputedObservableValue((): readonly Template[] => {
      const [{ templates }, query, category] = [templateData$.getValue(), query$.getValue(), category$.getValue()]
      if (query) return templates.filter(template => matches(template, query))
      if (!category) return templates
      return category.templateUUIDReferences.flatMap(uuid => templates.find(template => template.uuid === uuid) ?? [])
    })

    function leave(): void {
      const site = users.isGuest() && urls.getAbsoluteMarketingPath(urls.marketingPageIds.home)
      if (site) location.assign(site)
      else void urls.goToState({ name: users.isGuest() ? 'start' : 'index' })
    }
    const stateOf = ({ id: templateId }: Template) => {
      const category = query$.getValue() ? undefined : category$.getValue()
      return category
        ? { name: 'templates.categories.template', params: { categoryId: category.id, templateId } }
        : { name: 'templates.details', params: { templateId } }
    }

    const renderItem = (template: Template) => (
      <a
        key={template.uuid}
        {...stateLink(scope, stateOf(template), { class: 'tavrik-templates__item' })}
        aria-current={template$.getValue() === template || undefined}
      >
        <Cover view={template.cover} color={template.color} />
        <strong class="ui-strong">{template.name}</strong>
        <span class="ui-small ui-secondary">{template.description}</span>
      </a>
    )
    /** What is open already can be pressed to see it whole: then the address stays, and only the search ends. */
    const linkInMenu = (target: Parameters<typeof stateLink>[1]) => {
      const { onClick, ...link } = stateLink(scope, target, { class: 'ui-nav-row' })
      return {
        ...link,
        onClick(event: MouseEvent) {
          onClick(event)
          if (event.defaultPrevented) clearSearch()
        },
      }
    }
    const renderCategory = (category: TemplateCategory) => {
      const [picture] = category.icon
      return (
        <a
          key={category.uuid}
          {...linkInMenu({ name: 'templates.categories', params: { categoryId: category.id } })}
          aria-current={!query$.getValue() && category$.getValue() === category ? 'page' : undefined}
        >
          {picture ? (
            <img class="tavrik-templates__picture" alt="" src={urls.getAbsolutePath(`api/v1/files/${picture}`)} />
          ) : (
            <Icon name={iconOf(category.iconClassNames) ?? 'template'} />
          )}
          <span class="ui-truncate">{category.title}</span>
          <span class="ui-push">
            <Count value={category.templateUUIDReferences.length} />
          </span>
        </a>
      )
    }
    const renderNothing = () =>
      query$.getValue() ? (
        <NothingFound text={text('TEMPLATES.NOTHING_FOUND', { query: peek(filterQuery$) })} onClear={clearSearch} />
      ) : (
        <Empty icon="template" title={text('TEMPLATES.NONE')} />
      )

    return () => {
      const { templates, categories, currentWorkspace } = templateData$.getValue()
      const template = template$.getValue()
      const category = category$.getValue()
      const query = query$.getValue()
      const shown = shown$.getValue()
      const isAll = !category && !query && !template
      return (
        <main class="tavrik-templates" data-shows={template ? 'template' : category || query ? 'category' : 'start'}>
          <section class="ui-sheet tavrik-templates__gallery" aria-labelledby="tavrik-templates-title">
            <header class="ui-bar ui-bar--line">
              {tavrikIsOnMobilePhone && category && !query && (
                <Button
                  kind="quiet"
                  icon="chevron-left"
                  label={text('TEMPLATES.BACK')}
                  onPress={() => void urls.goToState({ name: 'templates' })}
                />
              )}
              <h1 id="tavrik-templates-title" class="ui-bar__title ui-truncate">
                {tavrikIsOnMobilePhone && category ? category.title : text('TEMPLATES.TITLE')}
              </h1>
              <span class="ui-push">
                <Button kind="quiet" onPress={leave}>
                  {text('TEMPLATES.DONE')}
                </Button>
              </span>
            </header>
            <div class="tavrik-templates__parts">
              <nav class="tavrik-templates__nav" aria-label={text('TEMPLATES.CATEGORIES')}>
                <SearchField value$={filterQuery$} placeholder={text('TEMPLATES.SEARCH')} />
                <a {...linkInMenu({ name: 'templates' })} aria-current={isAll ? 'page' : undefined}>
                  <Icon name="layout-grid" />
                  {text('TEMPLATES.ALL')}
                  <span class="ui-push">
                    <Count value={templates.length} />
                  </span>
                </a>
                <p class="ui-nav-label">{text('TEMPLATES.CATEGORIES')}</p>
                {categories.map(renderCategory)}
              </nav>
              <ScrollPane axis="y" class="tavrik-templates__scroll">
                {shown.length ? <div class="tavrik-templates__grid">{shown.map(renderItem)}</div> : renderNothing()}
              </ScrollPane>
            </div>
          </section>
          {template && (
            <TemplateDetails
              key={template.uuid}
              template={template}
              categories={categories}
              currentWorkspace={currentWorkspace}
            />
          )}
        </main>
      )
    }
  },
)
