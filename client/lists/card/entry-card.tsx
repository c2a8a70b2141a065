/**
 * `tavrikBadge`, the entry card: one entry as every view and dialog shows it.
 * It follows its entry, also when it is given another one, since rows are reused. What all cards of a list have in common
 * is followed once a list (`card-list.ts`), so a change of one entry renders one card.
 */
import './card.css'
import { partition } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import { markText } from '#client/controls'
import {
  component,
  isVirtualOccurrence,
  type Observable,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, Checkbox, classes, Icon, type MenuItems, TaskCheckbox } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isDone } from '#shared/tasks/tasks'
import { makeCardController } from './card-controller'
import { type CardFields, drawColumns, drawFields } from './card-fields'
import type { Cover } from './cover'
import { drawEntryMarks, readOutsideMarks } from './entry-marks'
import { getColumnFields, getShownFields, type ShownFields } from './shown-fields'

export interface CardLine {
  text: string
  /** Of a dot in front: for the list that an entry of many lists comes from. Null for a grey one. */
  color?: string | null
}

export interface EntryCardProps {
  list$: Observable<List>
  entry$: Observable<ListEntry>
  /** How many fields it may show. The title counts as one of them. */
  maxListElements?: number | 'MAX'
  imagePosition?: 'left' | 'right' | 'top' | 'none'
  /** Without a box, its values in columns at the end. */
  oneLine?: boolean
  /** The tick of a task list. */
  checkboxPosition?: 'fixed' | 'none'
  /** For views that are grouped by stage: a ticked entry moves to its new group. */
  reorderOnCheck?: boolean
  showCommentCount?: boolean
  /** Whether a field may be shown. "time": of a date only that, in a line below its day. */
  splitElementsFilter?: (given: { listElement: ListElement; listEntry: ListEntry }) => boolean | 'time'
  /** Further lines, such as the name of the list. */
  customSplitElements?: (given: { list: List }) => readonly CardLine[] | null | undefined
  onOpen?: (given: { openAsModal: boolean; listEntry: ListEntry }) => void
  /** A click tells `onOpen` and does nothing else. */
  noActionOnOpen?: boolean
  /** In front of the page instead of beside the view. */
  openAsModal?: boolean
  startInEditMode?: boolean
  /** Stands before everything else, and stays behind while the card is lifted out to be renamed. */
  prepend?: ComponentChildren
  /** Further actions beside a card that is being renamed. They stand first. */
  additionalControls?: () => MenuItems
  additionalHoverButtonsRight?: ComponentChildren
}

export const EntryCard = component<EntryCardProps>('tavrikBadge', (props, scope) => {
  const card = makeCardController(scope, props)
  const { cards$, entry$, list$, cover$, isSelected$, isSelecting$, isEditing$ } = card
  // A tag on one entry draws no other card again.
  const outsideMarks$ = scope.DistinctObservableValue(() => readOutsideMarks(entry$.getValue(), cards$.getValue()))
  const color$ = scope.ComputedObservableValue(() => cards$.getValue().findColor(entry$.getValue()))
  const taskData$ = scope.ComputedObservableValue(() => cards$.getValue().taskData$.getValue())

  /** What this product says of its cards. */
  const { getInContext } = scope.service('appConfig')
  const inContext = (listEntry: ListEntry) => ({
    list: list$.getValue(),
    listElements: cards$.getValue().listElements$.getValue(),
    listEntry,
  })

  function drawCheckbox(isReadOnly: boolean): ComponentChildren {
    if (isSelecting$.getValue())
      return <Checkbox label={text('CARD.SELECT')} value={isSelected$.getValue()} isReadOnly />
    if (!taskData$.getValue() || props.checkboxPosition$.getValue() === 'none') return null
    return (
      <TaskCheckbox
        entry$={entry$}
        taskData$={taskData$}
        list$={list$}
        reorderOnCheck={props.reorderOnCheck$.getValue()}
        isReadOnly={isReadOnly}
      />
    )
  }

  const nameOf = (entry: ListEntry): string =>
    isDenied(entry)
      ? text('CONTROLS.REFERENCES.ERRORS.ACCESS_DENIED')
      : (getInContext('tavrikUiBadge.getEntryDisplayString', inContext(entry)) ?? '')

  function drawTitle(entry: ListEntry, isReadOnly: boolean): ComponentChildren {
    const look = getInContext('tavrikUiBadge.getEntryDisplayStringClassNames', inContext(entry))
    const checkbox = drawCheckbox(isReadOnly)
    return (
      <div class="ui-card__title">
        {checkbox && <span class="tavrik-badge-checkbox">{checkbox}</span>}
        <h3>
          <a
            class={classes('tavrik-badge__title', look)}
            dir="auto"
            draggable={false}
            tabIndex={-1}
            href={isEditing$.getValue() ? undefined : card.getHref()}
            ref={card.title}
          >
            {isDenied(entry) ? nameOf(entry) : markText(nameOf(entry), card.getSearchedTexts())}
          </a>
        </h3>
      </div>
    )
  }

  return () => {
    const entry = entry$.getValue()
    const context = cards$.getValue().cellContext$.getValue()
    const { list, listElements } = inContext(entry)
    const taskData = taskData$.getValue()
    const isReadOnly = Boolean(context.isReadOnly) || isVirtualOccurrence(entry) || isDenied(entry)
    const askFor = (listElement: ListElement) => props.splitElementsFilter({ listElement, listEntry: entry }) ?? true
    const asked: ShownFields = {
      entry,
      listElements:
        getInContext('tavrikUiBadge.splitElementsFilter', { list, listElements, listEntry: entry }) ?? listElements,
      taskData,
      hasTick: props.checkboxPosition$.getValue() !== 'none',
      namesStage: props.oneLine$.getValue() === true && tavrikIsOnMobile,
      maxListElements: props.maxListElements$.getValue(),
      isWanted: element => askFor(element) !== false,
    }
    const shown = getShownFields(asked)
    const isFinished = taskData !== null && isDone(entry, taskData)
    const isInLine = props.oneLine$.getValue() === true
    const additions: readonly CardLine[] = [
      ...(getInContext('tavrikUiBadge.getCustomSplitElements', { list, listEntry: entry }) ?? []),
      ...(props.customSplitElements({ list }) ?? []),
    ]
    const [sources, lines] = partition(additions, ({ color }) => color !== undefined)
    const given = { entry, context, listElements }
    const hasColumns = isInLine && !tavrikIsOnMobile
    // A task on a phone has no room for them.
    const columns = hasColumns || (isInLine && taskData) ? getColumnFields(asked) : []
    const fields = drawFields(
      shown.filter(element => !columns.includes(element)),
      given,
      {
        isInLine,
        dateIcon: hasColumns ? undefined : isFinished ? 'check' : 'calendar',
        isBelowDay: element => askFor(element) === 'time',
      },
    )
    const parts: Parts = {
      ...fields,
      // The fields of each list are others.
      columns: !hasColumns || sources.length ? [] : drawColumns(columns, shown, given),
      title: drawTitle(entry, isReadOnly),
      sources: sources.map(({ text, color }) => (
        <span key={text} class="tavrik-badge__source" title={text}>
          <span class="ui-dot" data-color={color ?? 'grey'} />
          <span class="ui-truncate" dir="auto">
            {text}
          </span>
        </span>
      )),
      marks: [
        ...fields.marks,
        ...lines.map(({ text }) => (
          <span key={text} class="ui-meta" dir="auto">
            {text}
          </span>
        )),
        drawEntryMarks({
          entry,
          context,
          outside: outsideMarks$.getValue(),
          hidesComments: props.showCommentCount$.getValue() === false,
        }),
      ],
    }
    const Layout = hasColumns ? LineLayout : isInLine ? PhoneLayout : BoxLayout
    const position = props.imagePosition$.getValue() ?? 'none'
    const cover = cover$.getValue()
    return (
      <div class={classes('tavrik-badge-place', isInLine && 'tavrik-badge-place--line')}>
        <article
          class={classes(
            'tavrik-badge ui-card',
            isInLine && 'tavrik-badge--one-line ui-card--row',
            isFinished && 'tavrik-badge-checked ui-card--done',
            isSelected$.getValue() && 'tavrik-badge-selected',
            color$.getValue() && (isInLine ? 'tavrik-badge--edge' : 'tavrik-badge--colorful'),
            isVirtualOccurrence(entry) && 'tavrik-badge-virtual-occurrence',
            entry.deprecated_at && 'tavrik-badge-for-deprecated-list-entry',
            cover.state !== 'none' && `tavrik-badge-image-${isInLine && position === 'top' ? 'right' : position}`,
          )}
          {...attributesOf(entry, isSelected$.getValue())}
          aria-label={nameOf(entry)}
          data-color={color$.getValue()}
          onClick={card.press}
          onAuxClick={card.press}
          onKeyDown={card.pressKey}
          ref={card.element}
        >
          {props.prepend$.getValue() && <span class="tavrik-badge-prepend">{props.prepend$.getValue()}</span>}
          {drawCover(cover)}
          <Layout {...parts} />
          {/* While entries are selected, a press anywhere selects. */}
          {!isSelecting$.getValue() && (
            <span class="tavrik-badge-hover-buttons">
              {!tavrikIsOnMobilePhone && card.hasActions() && (
                <Button
                  kind="quiet"
                  size="s"
                  icon="dots"
                  label={text('CARD.ACTIONS')}
                  aria-haspopup="menu"
                  onPress={card.openActions}
                />
              )}
              {props.additionalHoverButtonsRight$.getValue()}
            </span>
          )}
        </article>
      </div>
    )
  }
})

/** Keys lead from card to card, and others find a card by its entry. */
const attributesOf = ({ uuid, listId }: ListEntry, isSelected: boolean) => ({
  tabIndex: 0,
  'aria-current': isSelected || undefined,
  'list-entry-uuid': uuid,
  'list-id': listId,
})

const isDenied = (entry: ListEntry & { ACCESS_DENIED?: true }) => Boolean(entry.ACCESS_DENIED)

function drawCover(cover: Cover): ComponentChildren {
  if (cover.state === 'none') return null
  return (
    <span class="tavrik-badge-image">
      {cover.state === 'loaded' && <img class="ui-card__cover" src={cover.src} alt="" draggable={false} />}
      {cover.state === 'failed' && (
        <span class="ui-meta">
          <Icon name="refresh" />
          <span>{text('CARD.PICTURE_FAILED')}</span>
        </span>
      )}
    </span>
  )
}

interface Parts extends CardFields {
  title: ComponentChildren
  sources: ComponentChildren[]
  columns: ComponentChildren[]
}

/** A box with its picture on top, its labels under the title, and one line at the foot. */
const BoxLayout = ({ title, sources, labels, text, date, marks, people }: Parts) => (
  <div class="ui-card__body">
    {title}
    {sources}
    {labels.length > 0 && <div class="ui-chips">{labels}</div>}
    {text}
    <div class="ui-card__line tavrik-badge__foot">
      {date}
      {marks}
      {people.length > 0 && <span class="ui-people ui-push">{people}</span>}
    </div>
  </div>
)

/** One line, its values in columns at the end. What has no room there gives way before the title is cut. */
const LineLayout = ({ title, sources, labels, columns, date, marks, people }: Parts) => (
  <>
    {title}
    <span class="ui-card__marks">{marks}</span>
    <span class="ui-chips">{labels}</span>
    {columns.length > 0 && <span class="tavrik-badge__columns">{columns}</span>}
    <span class="tavrik-badge__date">{date[0]}</span>
    {sources}
    <span class="ui-people">{people}</span>
  </>
)

/** The title, below it what there is most to know of, and people at the end of both. */
const PhoneLayout = ({ title, sources, labels, text, date, marks, people }: Parts) => (
  <>
    <span class="tavrik-badge__lines">
      {title}
      <span class="tavrik-badge__second-line">
        {sources.length > 0 ? (
          <span class="tavrik-badge__with-source">
            {labels[0]}
            {date}
            {sources}
          </span>
        ) : (
          [labels[0], date]
        )}
        {marks}
        {text}
      </span>
    </span>
    {people.length > 0 && <span class="ui-people">{people}</span>}
  </>
)
