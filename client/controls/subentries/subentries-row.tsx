import {
  carryOut,
  component,
  findService,
  ignoreCancel,
  nameInSentence,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { MODI, narrowFilter } from '#client/filters'
import {
  Button,
  DialogToggle,
  dialogAround,
  Icon,
  type IconName,
  Loaded,
  MenuToggle,
  SkeletonRows,
  SwipeMenu,
  swipeActions,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { isDone } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { linksFor, type RowProps } from '../field-view'
import { openEntry } from '../open-entry'
import { followPermission } from '../permission'
import { valuesOfTitle } from '../references/typed-title'
import { AddLine } from '../rows/add-line'
import { EntryLine, UnreadableLine } from '../rows/entry-line'
import { LineCheckbox } from '../rows/line-checkbox'
import { PropertyValue } from '../rows/property'
import { followUpdates, makeRowState } from '../rows/row-state'
import { followSubtree } from './follow-subtree'
import { planIndent, planOutdent, type TreeChange } from './indent'
import { makeSubentryDrags } from './subentry-drags'

interface Tool {
  icon: IconName
  title: string
  onPress: () => void
}

/** Everything below an entry, as a tree. */
export const SubentriesElementControlRows = component<RowProps>(
  'tavrikSubentriesElementControlRows',
  (props, scope) => {
    const { list$, entry$ } = props
    const { cell$, readOnly$, save } = makeRowState(props, scope)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { element: given, entry: first } = peek(cell$)
    const keys = subentryKeysOf(given)
    const { listId } = first
    const elements$ = scope.AsyncComputedObservableValue(
      [],
      () => store.elements({ listId }).load(),
      [] as readonly ListElement[],
    )
    const canArchive$ = followPermission(scope, peek(list$), 'deprecateListEntries')
    const { children$, loading } = followSubtree(scope, given, entry$)

    const collapsed$ = ObservableValue<ReadonlySet<string>>(new Set())
    const toggle = (uuid: string) => {
      const next = new Set(peek(collapsed$))
      if (!next.delete(uuid)) next.add(uuid)
      collapsed$.setValue(next)
    }
    const visible$ = scope.ComputedObservableValue(() => {
      const collapsed = collapsed$.getValue()
      return children$.getValue().filter(child => !child[keys.parents]?.some(uuid => collapsed.has(uuid)))
    })
    const depth$ = scope.ComputedObservableValue(() => (entry$.getValue()[keys.parents]?.length ?? 0) + 1)

    // ---- Changing the tree
    const accessorOf = ({ uuid }: ListEntry) => store.entry({ listId, uuid })
    const { isUpdating$, whenUpdated, update } = followUpdates()
    async function addEntryToReferences({ uuid }: ListEntry): Promise<void> {
      props.onPicked()
      const references = entry$.getValue()[keys.references] ?? []
      if (references.includes(uuid)) return
      await update(save({ references: [...references, uuid] }))
    }
    const apply = (change: TreeChange | undefined) => {
      if (!change) return
      const { context } = peek(cell$)
      void context.save(change.parent, linksFor(change.parent, given, { references: change.references }))
      collapsed$.setValue(new Set([...peek(collapsed$)].filter(uuid => uuid !== change.parent.uuid)))
    }
    const takeOut = (child: ListEntry) =>
      void store.dispatch(
        accessorOf(child).updatePath({
          elementAllId: given.uuid,
          beforeAnchorAllId: null,
          connected: false,
          targetDepth: 0,
        }),
      )
    const archive = (child: ListEntry) => void store.dispatch(accessorOf(child).deprecate({}))
    const createAll = (titles: readonly string[]) => {
      const elements = peek(elements$)
      const parent = accessorOf(peek(entry$))
      const place = { listElementUuid: given.uuid }
      const entries = titles.map(title => ({ ...valuesOfTitle(scope, title, elements), uuid: createUUID() }))
      const [subentry] = entries
      if (!elements.length || !subentry) return
      if (entries.length === 1) void store.dispatch(parent.createSubentry({ ...place, subentry }))
      else
        void store.dispatch(parent.createSubentries({ ...place, subentryWrappers: entries.map(entry => ({ entry })) }))
    }
    /** The list has chosen a form for its new entries: it is asked for, and what it makes comes below this entry. */
    const creation = scope.service('EntryService')
    const usesDialog = (list = list$.getValue()) =>
      Boolean(list && creation.useDialogForCreationOfEntriesInList({ list }))
    async function createInDialog(): Promise<void> {
      const made = await creation
        .openCreateEntryDialogForList({ listId, listElements: peek(elements$) })
        .catch(ignoreCancel)
      if (made) await addEntryToReferences(made as ListEntry)
    }
    async function createFromLines(lines: readonly string[]): Promise<boolean> {
      const { length: count } = lines
      const name = nameInSentence(peek(list$), count)
      const isWanted = await scope.service('TavrikConfirmService').confirmAsBoolean({
        title: text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.TITLE', { count }),
        text: text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.QUESTION', { count, name }),
        okButtonText: text('ADD_ENTRY_CONTROL.CREATE_ENTRIES', { count, name }),
        okButtonClass: 'tavrik-button--primary',
        cancelButtonText: text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.EDIT'),
      })
      if (isWanted) createAll(lines)
      return isWanted
    }
    const levelOf = (child: ListEntry) => (child[keys.parents]?.length ?? 0) - peek(depth$)
    const drags = makeSubentryDrags(scope, {
      rows$: scope.ComputedObservableValue(() => visible$.getValue().map(entry => ({ entry, level: levelOf(entry) }))),
      canDrag: () => !peek(readOnly$),
      onDrop: (child, { above, level }) =>
        store.dispatch(
          accessorOf(child).updatePath({
            elementAllId: given.uuid,
            beforeAnchorAllId: (above ?? peek(entry$)).uuid,
            targetDepth: peek(depth$) + level,
            connected: peek(entry$)[keys.connected],
          }),
        ),
    })
    const drawDropLine = (level: number) => (
      <span key="drop" class="tavrik-entry-line__drop" style={{ '--ui-level': level }} />
    )

    /** Neither what lies above it nor the entry itself can come below it. */
    const AddReferenceDialog = async () => {
      const childList = peek(list$)
      if (!childList) return null
      await whenUpdated()
      const entry = peek(entry$)
      const excludedUUIDs = [entry.uuid, ...(entry[keys.parents] ?? [])]
      const chosenUUIDs = entry[keys.references] ?? []
      return dialogs.createDialog(
        'SelectReferenceDialog',
        { childList, excludedUUIDs, chosenUUIDs, allowCreation: false },
        { mode: 'dropdown', containerKey: peek(props.dialogContainerKey$) },
      )
    }

    // ---- The list that is open can show this branch alone
    const collection = findService(scope, 'CollectionService')
    const canShowInList = () =>
      children$.getValue().length > 0 && collection?.getList()?.id === given.listId && Boolean(collection?.getFilter())
    function addFilterTerm(): void {
      const filter = collection?.getFilter()
      if (!filter) return
      const branch = { modus: MODI.EQUALS, ancestorUuid: peek(entry$).uuid, active: true }
      const addBranch = (next: typeof filter) => void Object.assign(next.addTerm(given), branch)
      collection?.setFilter(narrowFilter(filter, collection?.getElements() ?? [], addBranch, given))
      // It would cover what was asked for.
      const around = dialogAround(scope)
      if (around && !peek(around.docked$)) void around.cancel()
    }

    const itemsOf = (child: ListEntry): Tool[] => {
      const tree = () => ({ entry: peek(entry$), children: peek(children$), keys })
      return [
        {
          icon: 'indent-decrease',
          title: text('SUBENTRIES.OUTDENT'),
          onPress: () => apply(planOutdent(child, tree())),
        },
        { icon: 'indent-increase', title: text('SUBENTRIES.INDENT'), onPress: () => apply(planIndent(child, tree())) },
        { icon: 'unlink', title: text('SUBENTRIES.TAKE_OUT'), onPress: () => takeOut(child) },
        ...(canArchive$.getValue()
          ? [{ icon: 'archive', title: text('SUBENTRIES.ARCHIVE'), onPress: () => archive(child) } as const]
          : []),
      ]
    }
    /** A pointer finds them beside the line, a finger behind one button. */
    const drawTools = (child: ListEntry) => {
      if (!tavrikIsOnMobile)
        return itemsOf(child).map(({ icon, title, onPress }) => (
          <Button key={icon} kind="quiet" size="s" icon={icon} label={title} onPress={onPress} />
        ))
      return (
        <MenuToggle items={() => itemsOf(child)}>
          <Button kind="quiet" size="s" icon="dots" label={text('SUBENTRIES.MORE')} />
        </MenuToggle>
      )
    }
    const drawChild = (child: ListEntry) => {
      const { context } = cell$.getValue()
      const list = list$.getValue()
      const hasChildren = Boolean(child[keys.references]?.length)
      const isClosed = collapsed$.getValue().has(child.uuid)
      return (
        <SwipeMenu key={child.uuid} right={!readOnly$.getValue() && swipeActions(itemsOf(child).slice(2))}>
          <EntryLine
            entry={child}
            list={list}
            elements={elements$.getValue()}
            context={context}
            level={(child[keys.parents]?.length ?? 0) - depth$.getValue()}
            isDone={context.taskData ? isDone(child, context.taskData) : false}
            left={
              <>
                {hasChildren && (
                  <Button
                    kind="quiet"
                    size="s"
                    icon={isClosed ? 'chevron-right' : 'chevron-down'}
                    label={text(isClosed ? 'SUBENTRIES.OPEN' : 'SUBENTRIES.CLOSE')}
                    aria-expanded={!isClosed}
                    onPress={() => toggle(child.uuid)}
                  />
                )}
                {context.taskData && list ? (
                  <LineCheckbox
                    entry={child}
                    list={list}
                    taskData={context.taskData}
                    isReadOnly={readOnly$.getValue()}
                  />
                ) : (
                  !hasChildren && <Icon name="point" />
                )}
              </>
            }
            tools={!readOnly$.getValue() && drawTools(child)}
            onPress={() => openEntry(scope, { list: peek(list$) as List, listEntry: child })}
          />
        </SwipeMenu>
      )
    }
    return () => {
      const entryName = nameInSentence(list$.getValue())
      // What stands below keeps its place: most entries have none.
      const expected = Math.min(entry$.getValue()[keys.references]?.length ?? 0, 20)
      return (
        <PropertyValue kind="rows">
          <Loaded of={loading} skeleton={<SkeletonRows count={expected} />}>
            {() => {
              const place = drags.dragged$.getValue()?.place
              return (
                <div ref={drags.ref}>
                  {place && !place.above && drawDropLine(place.level)}
                  {visible$
                    .getValue()
                    .flatMap(child => [
                      drawChild(child),
                      place?.above?.uuid === child.uuid && drawDropLine(place.level),
                    ])}
                  {entry$
                    .getValue()
                    [keys.references_sort]?.filter(copy => copy.ACCESS_DENIED)
                    .map(({ uuid }) => (
                      <UnreadableLine key={uuid} />
                    ))}
                </div>
              )
            }}
          </Loaded>
          {!readOnly$.getValue() && !usesDialog() && (
            <AddLine
              placeholder={text('SUBENTRIES.NEW', { entryName })}
              onAdd={title => createAll([title])}
              takesLines
              onPasteLines={createFromLines}
            />
          )}
          <div class="ui-property__more">
            {!readOnly$.getValue() && usesDialog() && (
              <Button kind="quiet" size="s" icon="plus" onPress={() => carryOut(createInDialog())}>
                {text('SUBENTRIES.NEW', { entryName })}
              </Button>
            )}
            {!readOnly$.getValue() && cell$.getValue().element.elementData?.allowSearch !== false && (
              <DialogToggle
                opens={AddReferenceDialog}
                onResult={entry => void addEntryToReferences(entry)}
                choosesSeveral
              >
                <Button kind="quiet" size="s" disabled={isUpdating$.getValue()}>
                  {text('SUBENTRIES.ADD_EXISTING')}
                </Button>
              </DialogToggle>
            )}
            {canShowInList() && (
              <Button kind="quiet" size="s" onPress={addFilterTerm}>
                {text('SUBENTRIES.SHOW_IN_LIST')}
              </Button>
            )}
          </div>
        </PropertyValue>
      )
    }
  },
)
