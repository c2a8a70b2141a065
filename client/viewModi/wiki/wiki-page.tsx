import { lowerFirst } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import { CellContextContext, EntryCellContent, makeCellContext, readValue, uploadIntoText } from '#client/controls'
import {
  component,
  copyToClipboardWithToast,
  directive,
  ignoreCancel,
  joinNames,
  load,
  type Observable,
  peek,
  text,
} from '#client/core'
import type { TextType } from '#client/rich-text'
import { Avatar, Button, faceOf, findDialog, inlineEdit, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { textTypes } from '#shared/constants/data-model/fields'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { getTaskData } from '#shared/tasks/tasks'
import { describePage } from './info-line'
import type { WikiController } from './wiki-controller'
import { WikiText, type WrittenText } from './wiki-text'

interface WikiPageProps {
  wiki: WikiController
  entry$: Observable<ListEntry>
  /** Opens the navigation, where it does not stand beside the page. */
  lead: ComponentChildren
}

const typeOf = ({ businessData }: ListElement): TextType =>
  Object.values(textTypes).find(type => type === businessData?.textType) ?? textTypes.PLAIN

/** One entry of the list as a page. */
export const WikiPage = component<WikiPageProps>('tavrikWikiEntry', ({ wiki$, entry$, lead$ }, scope) => {
  const wiki = peek(wiki$)
  const { list$, listElements$, textElement$, settings$, view, rights } = wiki
  const store = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const formats = scope.service('FormatService')
  const primary$ = scope.ComputedObservableValue(() => listElements$.getValue().find(({ isPrimary }) => isPrimary))
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const cellContext$ = makeCellContext(scope, taskData$, rights.canEdit$)
  scope.offer(CellContextContext, cellContext$)

  // Whoever writes on a page keeps it, also when somebody archives it meanwhile.
  scope.own(wiki.all.hold(peek(entry$).uuid))

  const visible$ = scope.ComputedObservableValue(() => {
    settings$.getValue()
    const elements = view.getVisibleElements(listElements$.getValue())
    const isSystem = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].isStatic === true
    const others = elements.filter(
      element => !element.isPrimary && element.uuid !== textElement$.getValue().uuid && !isSystem(element),
    )
    return {
      static: new Set(
        elements
          .filter(isSystem)
          .map(({ elementcategory }) => elementcategoriesById[elementcategory].name.toLowerCase()),
      ),
      nonStatic: collection.getNonEmptyElements(others, entry$.getValue()),
    }
  })

  const update = (values: object, options?: object) => {
    const { listId, uuid } = peek(entry$)
    return store.dispatch(store.entry({ listId, uuid }).update(values as never), options)
  }
  const editsTitle = directive(
    inlineEdit(scope, {
      valueIsPlaceholder: () => !peek(entry$).displayString,
      onEditStart: () => peek(rights.canEdit$),
      onEditEnd({ newValue }) {
        const primary = peek(primary$)
        const title = newValue.trim()
        if (primary && title && title !== peek(entry$).displayString) return update({ [`${primary.uuid}_text`]: title })
        return undefined
      },
    }),
  )
  const readText = (): WrittenText => {
    const entry = entry$.getValue()
    const element = textElement$.getValue()
    return {
      text: (readValue(entry, element, 'text') as string | null) ?? '',
      textType: (readValue(entry, element, 'textType') as TextType | null) ?? typeOf(element),
    }
  }
  const stored$ = scope.ComputedObservableValue(readText)
  /** Here it is known at once whether the server took it; without a connection it waits like every other change. */
  const save = ({ text: written, textType }: WrittenText) => {
    const { uuid } = peek(textElement$)
    const options = peek(store.isOnline$) ? { waitForServerResponse: true, manualErrorHandling: true } : undefined
    const stored = peek(stored$)
    // Somebody else may save at this very moment, or have saved while there was no connection.
    const seen = stored.textType === textType && { seen: { [`${uuid}_text`]: stored.text } }
    return update({ [`${uuid}_text`]: written, [`${uuid}_textType`]: textType, ...seen }, options)
  }

  const upload = uploadIntoText(scope, () => peek(entry$))

  const openDetails = () =>
    void scope
      .service('EntryService')
      .openEntryModal({ list: peek(list$), listEntry: peek(entry$), reloadListEntry: true })
      .catch(ignoreCancel)
  // What people read is what they print. Elsewhere in the list the same keys print its entries.
  const events = scope.service('TavrikGlobalEventService')
  const printPage = findDialog(scope, 'PrintEntryDialog')
  const keyAccess = 'tavrik-wiki-print'
  const isPrint = (event: Event) =>
    event instanceof KeyboardEvent &&
    (event.ctrlKey || event.metaKey) &&
    !event.shiftKey &&
    !event.altKey &&
    event.key.toLowerCase() === 'p' &&
    printPage !== undefined
  scope.own(events.requestExclusiveKeyListenerAccess(keyAccess, isPrint))
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    if (!isPrint(event) || !events.hasKeyListenerAccess(keyAccess, event)) return
    event.preventDefault()
    void printPage?.({ list: peek(list$), listEntry: peek(entry$) })
      .open()
      .catch(ignoreCancel)
  })
  /** Fields are read here, and changed in the details. */
  function pressFields(event: MouseEvent): void {
    const isOther = event.defaultPrevented || (event.target as Element).closest('a, button') !== null
    if (peek(rights.canEdit$) && !isOther && !events.didCursorMoveDuringLastClick()) openDetails()
  }
  const copyLink = () => void copyToClipboardWithToast(location.href, scope.service('ToastService'))

  /** The initials stand for a photo that is on its way, or that can't be had. */
  const authorId$ = scope.DistinctObservableValue(() => entry$.getValue().created_by)
  const { isGuest } = scope.service('AuthenticationService')
  const author = load(scope, [authorId$], async id =>
    // Guests are told of nobody but the people of the list.
    typeof id !== 'number' || isGuest() ? undefined : ((await store.user({ id }).load()) as User),
  )
  const drawInfo = () => {
    const { created, updated } = describePage(entry$.getValue(), visible$.getValue().static, moment =>
      lowerFirst(formats.dateLocaleHumanized(moment)),
    )
    const name = entry$.getValue().created_by_displayname
    const state = author.state$.getValue()
    const person = state.at === 'loaded' ? state.value : undefined
    if (!created && !updated) return null
    return (
      <p class="tavrik-wiki__info">
        {name && <Avatar {...(person ? faceOf(person) : { name })} isDecoration />}
        <span>{joinNames([created, updated])}</span>
      </p>
    )
  }
  const drawFields = () => {
    const elements = visible$.getValue().nonStatic
    return (
      elements.length > 0 && (
        <dl class="tavrik-wiki__fields" data-editable={rights.canEdit$.getValue() || undefined} onClick={pressFields}>
          {elements.map(element => (
            <div key={element.uuid}>
              <dt class="ui-truncate">{element.name}</dt>
              <dd>
                <EntryCellContent
                  listEntry={entry$.getValue()}
                  listElement={element}
                  context={{ ...cellContext$.getValue(), isReadOnly: true }}
                />
              </dd>
            </div>
          ))}
        </dl>
      )
    )
  }
  const drawHead = () => {
    const { displayString, deprecated_at } = entry$.getValue()
    return (
      <>
        {deprecated_at && <Notice icon="archive">{text('ARCHIVED_ENTRY.ARCHIVED')}</Notice>}
        <h1
          ref={editsTitle}
          class={displayString ? 'tavrik-wiki__title' : 'tavrik-wiki__title tavrik-displaystring-default'}
          dir="auto"
        >
          {displayString || text('WIKI_VIEW.ENTRY_VIEW.TITLE_PLACEHOLDER')}
        </h1>
        {drawInfo()}
        {drawFields()}
      </>
    )
  }
  const drawPath = () => {
    const above = wiki.findAbove(entry$.getValue())
    return (
      above.length > 0 && (
        <nav class="ui-path tavrik-wiki__path" aria-label={text('ENTRY_DETAILS.PATH')}>
          {above.map(page => (
            <button key={page.uuid} type="button" dir="auto" onClick={() => wiki.openPage(page)}>
              {wiki.nameOf(page)}
            </button>
          ))}
        </nav>
      )
    )
  }
  const drawTools = () => (
    <>
      {lead$.getValue()}
      {drawPath()}
      <span class="ui-push" />
      <Button kind="quiet" icon="link" label={text('WIKI_VIEW.COPY_LINK')} onPress={copyLink} />
      <Button kind="quiet" icon="layout-sidebar-right" label={text('WIKI_VIEW.DETAILS')} onPress={openDetails} />
    </>
  )
  return () => (
    <WikiText
      stored={stored$.getValue()}
      canEdit={rights.canEdit$.getValue()}
      onSave={save}
      onLeave={wiki.onLeaveText}
      title={wiki.nameOf(entry$.getValue())}
      placeholder={text('WIKI_VIEW.WRITE')}
      tools={drawTools()}
      head={drawHead()}
      upload={upload}
      list={list$.getValue()}
      listEntry={entry$.getValue()}
    />
  )
})
