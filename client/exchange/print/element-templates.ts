/** How the value of each type of field stands on paper. An empty text for one that has nothing to show, null for a type that stays away. */
import { type ElementsTextTemplates, readValue } from '#client/controls'
import { getEntryDisplayString, type Injector, isSafeAddress, peek, sanitizeHtml, text } from '#client/core'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List, ListElement } from '#contract/lists'
import { type TextType, textTypes } from '#shared/constants/data-model/fields'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { type FieldTypeName, noStaticFields } from '#shared/elements/element-categories'
import type { FilterTree } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { getTaskData, isDone, type TaskData } from '#shared/tasks/tasks'
import { escapeHtml } from '#shared/text/escape'
import { block, escapeAttribute, inDiv, list as listOf, tick } from './markup'

export interface PrintedValue {
  list: List
  listEntry: ListEntry
  element: ListElement
  /** All fields of the list. */
  elements: readonly ListElement[]
}
type Template = (printed: PrintedValue) => string | Promise<string>

/** More than these are counted, not named. */
const maxNamed = 100
/** In pixels. */
const [maxPicturePx, indent] = [400, 25]

const fitPicture = ({ width, height }: { width?: number; height?: number }): string => {
  if (!width || !height) return ''
  const factor = Math.min(maxPicturePx / width, maxPicturePx / height, 1)
  return ` width="${Math.round(width * factor)}" height="${Math.round(height * factor)}"`
}
const isHexColor = (color: unknown): color is string => typeof color === 'string' && /^#[\da-f]{6}$/i.test(color)
/** So that a name can be read on it. */
function isDark(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(place => Number.parseInt(color.slice(place, place + 2), 16))
  return red * 0.299 + green * 0.587 + blue * 0.114 < 140
}

export function makeElementTemplates(injector: Injector): { readonly [Name in FieldTypeName]: Template | null } {
  const store = injector.get('TavrikStore')
  const files = injector.get('TavrikFileService')
  const appConfig = injector.get('appConfig')
  const templates: ElementsTextTemplates = injector.get('ElementsTextTemplates')
  const { allListsById$ } = injector.get('WorkspacesAndListsLiveCache')

  const asText =
    (type: FieldTypeName): Template =>
    ({ element, listEntry }) =>
      block(element.name, inDiv(escapeHtml(templates[type]({ element, listEntry }))))

  function writeEntry(entry: ListEntry, list: List, taskData: TaskData | null): string {
    const name =
      appConfig.getInContext('renderEntryAsHtmlForPrint', { listEntry: entry }) ||
      escapeHtml(getEntryDisplayString(entry, list))
    const icon = taskData
      ? `<i class="ti ${isDone(entry, taskData) ? 'ti-box-sub-checked' : 'ti-box-sub'}" style="margin-right: 6px"></i>`
      : ''
    return icon + name
  }
  const writeReference = ({ displayString }: EntryReference) =>
    escapeHtml(displayString || text('LIST_ENTRIES.UNTITLED_ENTRY'))
  /** A page of them, and how many there are besides. */
  async function loadNamed(listId: number, filter: FilterTree, orderBy?: object[]) {
    const entries = store.entries({ listId })
    const found = await entries.load({ filter, limit: maxNamed, ...(orderBy && { orderBy: orderBy as never }) })
    const others = found.length < maxNamed ? 0 : (await entries.count({ filter })).filteredTotal - found.length
    return { found, more: others > 0 ? [escapeHtml(text('PRINT.MORE', { count: others }))] : [] }
  }
  const readReferences = ({ listEntry, element }: PrintedValue): EntryReference[] =>
    (readValue(listEntry, element, 'references_sort') ?? []).filter(({ ACCESS_DENIED }) => !ACCESS_DENIED)

  return {
    async Textfield({ element, listEntry }) {
      const written = readValue(listEntry, element, 'text')
      if (!written) return ''
      const textType = (readValue(listEntry, element, 'textType') || textTypes.PLAIN) as TextType
      const html = await injector.get('TextfieldControlService').renderTextAsHTML({ text: written, textType })
      const kind = textType === textTypes.PLAIN ? ' print-list-entry__lines' : ''
      const value = `<div class="print-list-entry__element-value${kind}">${await sanitizeHtml(html)}</div>`
      return block(element.name, value, 'textfield')
    },
    Date: asText('Date'),
    Number: asText('Number'),
    Formula: asText('Formula'),
    Hierarchy: asText('Hierarchy'),
    Categories({ element, listEntry }) {
      const ids: readonly number[] = readValue(listEntry, element, 'categories') ?? []
      const items = ids.flatMap(id => {
        const category = element.elementData?.predefinedCategories?.find(each => each.id === id)
        if (!category) return []
        const color = category.colorHex
        const style = isHexColor(color)
          ? ` style="background-color: ${color}; color: ${isDark(color) ? '#fff' : '#181716'}"`
          : ''
        return `<li class="print-list-entry__category-item space-right"${style}>${escapeHtml(category.name)}</li>`
      })
      return block(
        element.name,
        items.length ? `<ul class="print-list-entry__category-list">${items.join('')}</ul>` : '',
      )
    },
    Persons: ({ element, listEntry }) =>
      block(
        element.name,
        listOf(
          ((readValue(listEntry, element, 'persons_sort') ?? []) as { displayname?: string }[]).map(({ displayname }) =>
            escapeHtml(displayname ?? ''),
          ),
        ),
      ),
    Checkbox: ({ element, listEntry }) => block(element.name, inDiv(tick(readValue(listEntry, element, 'checked')))),
    Link({ element, listEntry }) {
      const link = readValue(listEntry, element, 'link')
      if (!link) return ''
      const name = escapeHtml(link)
      return block(element.name, inDiv(isSafeAddress(link) ? `<a href="${escapeAttribute(link)}">${name}</a>` : name))
    },
    async References(printed) {
      const references = readReferences(printed)
      const childId = printed.element.elementData?.childList?.id
      const child = childId === undefined ? undefined : peek(allListsById$)[childId]
      if (!references.length) return ''
      // Of a list that is not open to this person, the names are all there is.
      if (!child || childId === undefined) return block(printed.element.name, listOf(references.map(writeReference)))
      const [entries, listElements] = await Promise.all([
        store.entries({ listId: childId }).loadViaUUID({ uuids: references.map(({ uuid }) => uuid) }),
        store.elements({ listId: childId }).load(),
      ])
      const taskData = getTaskData({ list: child, listElements })
      return block(printed.element.name, listOf(entries.map(entry => writeEntry(entry, child, taskData))))
    },
    Files({ element, listEntry }) {
      const stored = (readValue(listEntry, element, 'filesData') ?? []) as StoredFile[]
      const items = stored.map(file => {
        const name = `<div><i class="${escapeAttribute(files.getIconForFile(file))}"></i> ${escapeHtml(file.fileName)}</div>`
        if (!files.canBeShownAsImage(file) || !files.hasThumbnail(file)) return name
        const address = files.imageUrl({ fileShortId: file.shortId as string, listId: file.listId } as never)
        return `${name}<img src="${escapeAttribute(address)}"${fitPicture((file.metadata ?? {}) as never)} alt="">`
      })
      return block(element.name, listOf(items), 'files')
    },
    async Subentries({ list, listEntry, element, elements }) {
      const { subentryTerm, filterTree } = makeFilterTreeBuilder({ listElements: elements })
      const term = subentryTerm({ elementId: element.id, ancestorUuid: listEntry.uuid })
      const { found, more } = await loadNamed(listEntry.listId, filterTree({ terms: [term] }) as FilterTree, [
        { elementId: element.id, direction: 'asc' },
      ])
      const depthOf = (entry: ListEntry) => String(readValue(entry, element, 'path') ?? '').split('.').length
      const taskData = getTaskData({ list, listElements: elements })
      const items = found.map(entry => {
        const depth = Math.max(0, depthOf(entry) - depthOf(listEntry) - 1)
        return `<li style="margin-left: ${indent * depth}px">${writeEntry(entry, list, taskData)}</li>`
      })
      const others = more.map(item => `<li>${item}</li>`)
      return block(element.name, items.length ? `<ul>${[...items, ...others].join('')}</ul>` : '')
    },
    async Dependencies(printed) {
      const { list, listEntry, element, elements } = printed
      const { term, filterTree } = makeFilterTreeBuilder({ listElements: elements })
      const dependsOnThis = term({
        elementId: element.id,
        modus: filterTermModi.CONTAINS,
        value: [listEntry.uuid],
      })
      const { found, more } = await loadNamed(listEntry.listId, filterTree({ terms: [dependsOnThis] }) as FilterTree)
      const taskData = getTaskData({ list, listElements: elements })
      const previous = listOf(readReferences(printed).map(writeReference))
      const next = listOf([...found.map(entry => writeEntry(entry, list, taskData)), ...more])
      const parts = [
        previous && `<p>${escapeHtml(text('DEPENDENCIES.PREVIOUS'))}</p>${previous}`,
        next && `<p>${escapeHtml(text('DEPENDENCIES.NEXT'))}</p>${next}`,
      ]
      return block(element.name, inDiv(parts.join('')))
    },
    ...noStaticFields,
  }
}
