import { component, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, DragHandle, Notice, RemoveButton, Sortable } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type DependencyType, dependencyTypes } from '#shared/constants/data-model/fields'
import { splitDurationString } from '#shared/dates/durations'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { reorderPart } from '#shared/sorting/reorder-part'
import { isAwaited, isDone } from '#shared/tasks/tasks'
import { buildDurationString, getDurationDisplayString } from '../date/duration-texts'
import { typedAtPanel } from '../edit/cell-typing'
import { linksFor, type RowProps, readValue } from '../field-view'
import { openEntry } from '../open-entry'
import { followEntries, isReadable, type ReferencedEntry } from '../references/load-entries'
import { EntryLine, UnreadableLine } from '../rows/entry-line'
import { PropertyValue } from '../rows/property'
import { followUpdates, makeRowState } from '../rows/row-state'
import { findForbidden } from './find-forbidden'

type Mode = 'previous' | 'next'
const modes = [
  { mode: 'previous', title: 'DEPENDENCIES.PREVIOUS' },
  { mode: 'next', title: 'DEPENDENCIES.NEXT' },
] as const

/** "2 weeks later"; nothing where one follows the other at once. */
function writeLag(lag: string | null | undefined): string {
  const [number = 0, unit = ''] = splitDurationString(lag) ?? []
  if (!number) return ''
  const length = getDurationDisplayString(buildDurationString(Math.abs(number), unit))
  return `${length} ${text(number < 0 ? 'DEPENDENCIES.LEAD' : 'DEPENDENCIES.LAG')}`
}

/** What an entry waits for, and what waits for it. */
export const DependenciesElementControlRows = component<RowProps>(
  'tavrikDependenciesElementControlRows',
  (props, scope) => {
    const { list$ } = props
    const { cell$, readOnly$, emptyText, save, beginsWithPicking } = makeRowState(props, scope)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { element: given, entry: first } = peek(cell$)
    const listId = given.listId
    const elements$ = scope.AsyncComputedObservableValue(
      [],
      () => store.elements({ listId }).load(),
      [] as readonly ListElement[],
    )
    const referencesOf = (entry: ListEntry) => readValue(entry, given, 'references') ?? []

    // ---- Those before
    const references$ = scope.DistinctObservableValue(() => referencesOf(cell$.getValue().entry))
    const previous = followEntries(scope, { listId$: ObservableValue<number | undefined>(listId), uuids$: references$ })

    // ---- Those behind: loaded once, then kept by what the store tells
    const next$ = ObservableValue<readonly ListEntry[]>([])
    const nextState$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading')
    const waitsForThis = (entry: ListEntry) => referencesOf(entry).includes(first.uuid)
    async function loadNext(): Promise<void> {
      const { term, filterTree } = makeFilterTreeBuilder({ listElements: [given] })
      const filter = filterTree({ terms: [term({ elementId: given.id, value: [first.uuid] })] })
      try {
        next$.setValue(await store.entries({ listId }).loadAll({ filter, orderBy: null }))
        nextState$.setValue('loaded')
      } catch (error) {
        console.error('What waits for an entry did not load', error)
        nextState$.setValue('failed')
      }
    }
    void loadNext()
    scope.own(
      store.entries({ listId }).subscribe(({ added = [], changed = [], removed = [] }) => {
        const told = new Map([...removed, ...changed, ...added].map(entry => [entry.uuid, entry]))
        const kept = peek(next$).map(entry => told.get(entry.uuid) ?? entry)
        const coming = [...told.values()].filter(({ uuid }) => !kept.some(entry => entry.uuid === uuid))
        next$.setValue([...kept, ...coming].filter(waitsForThis))
      }),
    )

    // ---- Changing them
    const { isUpdating$, whenUpdated, update } = followUpdates()
    const choose = (mode: Mode) => async () => {
      const childList = peek(list$)
      if (peek(readOnly$) || !childList) return null
      await whenUpdated()
      const { entry } = peek(cell$)
      // Without a connection the store refuses what would close a circle.
      const excludedUUIDs = await findForbidden(scope, { element: given, entry, mode }).catch(error => {
        console.warn('Not all entries could be found that must not be linked', error)
        return [entry.uuid, ...referencesOf(entry), ...peek(next$).map(({ uuid }) => uuid)]
      })
      const chosenUUIDs = mode === 'previous' ? referencesOf(entry) : peek(next$).map(({ uuid }) => uuid)
      return dialogs.createDialog(
        'SelectReferenceDialog',
        { childList, childListElements: peek(elements$), excludedUUIDs, chosenUUIDs },
        { mode: 'dropdown', containerKey: peek(props.dialogContainerKey$) },
      )
    }
    // A name that is typed over a cell is one of those that it waits for.
    const isChoosingPrevious$ = ObservableValue(beginsWithPicking(false))
    if (peek(props.opensPicker$)) scope.listen<Event>(document, typedAtPanel, () => isChoosingPrevious$.setValue(true))
    async function add(entry: ListEntry, mode: Mode): Promise<void> {
      props.onPicked()
      const { entry: shown, context } = peek(cell$)
      const [source, target] = mode === 'previous' ? [shown, entry] : [entry, shown]
      const references = [...referencesOf(source), target.uuid]
      await update(context.save(source, linksFor(source, given, { references })))
    }
    const removePrevious = ({ uuid }: ReferencedEntry) =>
      save({ references: peek(references$).filter(other => other !== uuid) })
    const removeNext = (entry: ListEntry) => {
      const { entry: shown, context } = peek(cell$)
      const references = referencesOf(entry).filter(uuid => uuid !== shown.uuid)
      return !peek(readOnly$) && context.save(entry, linksFor(entry, given, { references }))
    }

    const reorderPrevious = ({ target }: { target: readonly ReferencedEntry[] }) =>
      save({
        references: reorderPart(
          peek(references$),
          target.map(({ uuid }) => uuid),
        ),
      })

    const drawTools = (entry: ReferencedEntry, isNext: boolean) =>
      !readOnly$.getValue() && (
        <>
          {!isNext && references$.getValue().length > 1 && <DragHandle name={entry.displayString ?? ''} />}
          <RemoveButton
            name={entry.displayString}
            label={text('CONTROLS.REFERENCES.REMOVE_FROM_ELEMENT', { element: given.name })}
            onPress={() => (isNext ? removeNext(entry as ListEntry) : removePrevious(entry))}
          />
        </>
      )
    const drawLine = (entry: ListEntry, isNext: boolean) => {
      const { entry: shown, context } = cell$.getValue()
      const [sourceListEntry, targetListEntry] = isNext ? [entry, shown] : [shown, entry]
      const tag = readValue(sourceListEntry, given, 'tags')?.[targetListEntry.uuid]
      const { titleTranslateId } = dependencyTypes[(tag?.type as DependencyType) ?? 'sf'] ?? dependencyTypes.sf
      const settings = () =>
        dialogs.createDialog(
          'DependencySettingsDialog',
          { list: peek(list$), listElement: given, sourceListEntry, targetListEntry },
          { mode: 'dropdown' },
        )
      return (
        <EntryLine
          key={entry.uuid}
          entry={entry}
          list={list$.getValue()}
          elements={elements$.getValue().filter(({ resourceRole }) => resourceRole === 'dueDate')}
          context={context}
          icon={isNext ? 'arrow-bar-right' : 'arrow-bar-to-right'}
          isDone={context.taskData ? isDone(entry, context.taskData) : false}
          tools={drawTools(entry, isNext)}
          right={
            <>
              <DialogToggle opens={settings}>
                <Button kind="quiet" size="s">
                  {[text(titleTranslateId), writeLag(tag?.lag)].filter(Boolean).join(' · ')}
                </Button>
              </DialogToggle>
              {tag?.text && (
                <span class="ui-muted" dir="auto">
                  {tag.text}
                </span>
              )}
            </>
          }
          onPress={() => openEntry(scope, { list: peek(list$) as List, listEntry: entry })}
        />
      )
    }
    return () => {
      const before = previous.entries$.getValue()
      const behind = next$.getValue()
      const hasNone = !references$.getValue().length && !behind.length && nextState$.getValue() === 'loaded'
      if (readOnly$.getValue() && hasNone)
        return (
          <PropertyValue isFixed>
            <span class="tavrik-control-empty-message">{emptyText('DATE_FILTER_OPERATORS.EMPTY')}</span>
          </PropertyValue>
        )
      const { taskData } = cell$.getValue().context
      const pending = taskData ? before.filter(entry => isAwaited(entry, taskData)).length : 0
      const hasFailed = previous.hasFailed$.getValue() || nextState$.getValue() === 'failed'
      const retry = () => {
        previous.reload()
        void loadNext()
      }
      return (
        <PropertyValue kind="rows">
          {hasFailed && (
            <Notice
              kind="error"
              action={
                <Button size="s" onPress={retry}>
                  {text('CONTROLS.TRY_AGAIN')}
                </Button>
              }
            >
              {text('CONTROLS.REFERENCES.ERRORS.COULD_NOT_LOAD_REFERENCES')}
            </Notice>
          )}
          {before.length > 0 && (
            <p class="ui-property__lead">
              {text('DEPENDENCIES.WAITS_FOR')}
              {pending > 0 && ` · ${text('DEPENDENCIES.PENDING_PREVIOUS_DEPENDENCIES', { count: pending })}`}
            </p>
          )}
          <Sortable
            items={before}
            axis="y"
            keyOf={({ uuid }) => uuid}
            isDisabled={readOnly$.getValue()}
            onDrop={reorderPrevious}
          >
            {entry => (isReadable(entry) ? drawLine(entry, false) : <UnreadableLine />)}
          </Sortable>
          {behind.length > 0 && <p class="ui-property__lead">{text('DEPENDENCIES.COMES_BEFORE')}</p>}
          {behind.map(entry => drawLine(entry, true))}
          {!readOnly$.getValue() && (
            <div class="ui-property__more">
              {modes.map(({ mode, title }) => (
                <DialogToggle
                  key={mode}
                  opens={choose(mode)}
                  isOpen$={mode === 'previous' ? isChoosingPrevious$ : undefined}
                  onResult={entry => void add(entry, mode)}
                  choosesSeveral
                >
                  <Button kind="quiet" size="s" icon="plus" disabled={isUpdating$.getValue()}>
                    {text(title)}
                  </Button>
                </DialogToggle>
              ))}
            </div>
          )}
        </PropertyValue>
      )
    }
  },
)
