/** The values on an entry card, each where the eye looks for its kind. */
import type { ComponentChildren } from 'preact'
import { type CellContext, fieldViewOf } from '#client/controls'
import { Icon, type IconName, tip } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'
import { formatSubentryPath } from '#shared/entries/subentry-paths'
import { getTaskProgress } from '#shared/tasks/tasks'

/** Labels stand under the title, people at the end, texts on lines of their own, and all else between. */
type CardSection = 'labels' | 'text' | 'date' | 'marks' | 'people'

const places: { readonly [Name in FieldTypeName]?: CardSection } = {
  Categories: 'labels',
  Textfield: 'text',
  References: 'text',
  Link: 'text',
  Date: 'date',
  Persons: 'people',
}

interface FieldProps {
  entry: ListEntry
  element: ListElement
  context: CellContext
  /** Among which its value is read: those of the list for a card, those with a column for a line. */
  listElements: readonly ListElement[]
}

const typeOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory as FieldTypeId].name

const isAmount = (element: ListElement) => typeOf(element) === 'Number' && Boolean(element.elementData?.currencyFormat)

const mark = (icon: IconName | undefined, words: ComponentChildren) => (
  <>
    {icon && <Icon name={icon} />}
    {words}
  </>
)

/** What says more as a number, or needs a sign to be told from others. */
const marks: { readonly [Name in FieldTypeName]?: (props: FieldProps) => ComponentChildren } = {
  Files: ({ entry, element }) => mark('paperclip', entry[`${element.uuid}_files`]?.length),
  Subentries({ entry, element, context: { taskData } }) {
    const { done, all } = getTaskProgress({ taskData, listEntries: entry[`${element.uuid}_references_sort`] ?? [] })
    const count = entry[`${element.uuid}_references`]?.length
    const path = element.elementData?.showPath ? formatSubentryPath(entry[`${element.uuid}_path`]) : ''
    return (
      <>
        {path && mark('list-tree', path)}
        {Boolean(count) && mark('subtask', taskData ? `${done}/${all}` : count)}
      </>
    )
  },
  // An amount of money speaks for itself where there is no other one.
  Number: props =>
    isAmount(props.element) && props.listElements.filter(isAmount).length === 1 ? (
      fieldViewOf(props.element).Cell(props)
    ) : (
      <>
        <span class="ui-muted">{props.element.name}</span>
        {fieldViewOf(props.element).Cell(props)}
      </>
    ),
  Dependencies: ({ entry, element }) => mark('git-branch', entry[`${element.uuid}_references`]?.length),
  Checkbox: ({ entry, element }) => mark(entry[`${element.uuid}_checked`] ? 'checkbox' : 'square', element.name),
}

function drawField(props: FieldProps): ComponentChildren {
  const type = typeOf(props.element)
  const { Card, Cell } = fieldViewOf(props.element)
  return marks[type]?.(props) ?? (Card ?? Cell)(props)
}

export type CardFields = Record<CardSection, ComponentChildren[]>

interface FieldsLook {
  dateIcon?: IconName | undefined
  isInLine: boolean
  isBelowDay: (element: ListElement) => boolean
}

/** In the order of the fields, by their places. */
export function drawFields(
  elements: readonly ListElement[],
  given: Omit<FieldProps, 'element'>,
  { dateIcon, isInLine, isBelowDay }: FieldsLook,
): CardFields {
  const drawn: CardFields = { labels: [], text: [], date: [], marks: [], people: [] }
  for (const element of elements) {
    const type = typeOf(element)
    const place = places[type] ?? 'marks'
    const name = `tavrik-badge-control-${type.toLowerCase()}`
    const { Line } = fieldViewOf(element)
    const content =
      isInLine && Line ? Line({ ...given, element, isBelowDay: isBelowDay(element) }) : drawField({ ...given, element })
    const hint = place === 'marks' ? tip(element.name) : undefined
    drawn[place].push(
      <span key={element.uuid} class={`tavrik-badge__field tavrik-badge__field--${place} ${name}`} {...hint}>
        {place === 'date' && dateIcon && <Icon name={dateIcon} />}
        {content}
      </span>,
    )
  }
  return drawn
}

/** One of each, in this order. An entry that holds nothing there keeps the place free. */
export const drawColumns = (
  columns: readonly ListElement[],
  filled: readonly ListElement[],
  given: Omit<FieldProps, 'element' | 'listElements'>,
): ComponentChildren[] =>
  columns.map(element => (
    <span
      key={element.uuid}
      class={`tavrik-badge__column ${fieldViewOf(element).isNumber ? 'tavrik-badge__column--number' : ''}`}
      {...tip(element.name)}
    >
      {filled.includes(element) && drawField({ ...given, element, listElements: columns })}
    </span>
  ))
