import {
  component,
  hasAnswer,
  ignoreCancel,
  keepTrying,
  nameInSentence,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import {
  Button,
  DialogToggle,
  DragHandle,
  holdTypingForNextDialog,
  Notice,
  openByTyping,
  RemoveButton,
  Sortable,
  SwipeAction,
  SwipeMenu,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { TavrikError } from '#shared/errors/errors'
import { reorderPart } from '#shared/sorting/reorder-part'
import { createUUID } from '#shared/utils/random'
import { isInPanel, typedAtPanel } from '../edit/cell-typing'
import { type RowProps, readValue, valuesFor } from '../field-view'
import { latest } from '../latest'
import { openEntry } from '../open-entry'
import { followPermission } from '../permission'
import { EntryLine, UnreadableLine } from '../rows/entry-line'
import { PropertyValue } from '../rows/property'
import { followUpdates, makeRowState } from '../rows/row-state'
import { findChildList, followChildList } from './find-child-list'
import { followEntries, isReadable, type ReferencedEntry } from './load-entries'

/** So many at first, and so many more at a time. */
const [firstShown, step] = [15, 100]
/** Whoever may only fill in the public form of a list makes no entries without it. */
const toCreate = ['createListEntries', 'getListEntries'] as const

/** Entries of another list, in the order that the user gave them. */
export const ReferencesElementControlRows = component<RowProps>(
  'tavrikReferencesElementControlRows',
  (props, scope) => {
    const { cell$, readOnly$, save, beginsWithPicking } = makeRowState(props, scope)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const appConfig = scope.service('appConfig')

    // ---- The other list
    const childList$ = ObservableValue<List | undefined>(undefined)
    const isLoadingList$ = ObservableValue(true)
    const isListHidden$ = ObservableValue(false)
    const childElements$ = scope.AsyncComputedObservableValue(
      [childList$],
      async list => (list ? store.elements({ listId: list.id }).load() : []),
      [] as readonly ListElement[],
    )
    const canCreate$ = ObservableValue(false)
    /** Whoever may only fill in its public form knows the list, and none of its entries. */
    const canChoose$ = ObservableValue(true)
    const { element: firstElement } = peek(cell$)
    const findList = latest(() => findChildList(scope, firstElement))
    let rights = scope.child('rights in the other list')
    function takeList(list: List): void {
      childList$.setValue(list)
      rights.end()
      rights = scope.child('rights in the other list')
      rights.own(followPermission(rights, list, ...toCreate).stream(can => canCreate$.setValue(can)))
      rights.own(followPermission(rights, list, 'getListEntries').stream(can => canChoose$.setValue(can)))
    }
    const updateList = keepTrying(scope, async () => {
      try {
        const list = await findList()
        if (!list || scope.isEnded) return
        isListHidden$.setValue(false)
        takeList(list)
        isLoadingList$.setValue(false)
      } catch (error) {
        childList$.setValue(undefined)
        isListHidden$.setValue(hasAnswer(TavrikError.from(error)))
        isLoadingList$.setValue(false)
        throw error
      }
    })
    updateList()
    scope.own(followChildList(scope, firstElement).onChange(() => updateList()))

    // ---- Its entries
    const references$ = scope.DistinctObservableValue(
      () => readValue(cell$.getValue().entry, cell$.getValue().element, 'references') ?? [],
    )
    const limit$ = ObservableValue(firstShown)
    const { entries$, hasFailed$, reload } = followEntries(scope, {
      listId$: scope.ComputedObservableValue(() => childList$.getValue()?.id),
      uuids$: scope.DistinctObservableValue(() => references$.getValue().slice(0, limit$.getValue())),
    })
    const error = () => {
      if (isLoadingList$.getValue()) return undefined
      const list = childList$.getValue()
      if (list?.deprecated_at) return text('CONTROLS.REFERENCES.ERRORS.LIST_IS_DEPRECATED')
      // Nothing is kept from the user where there is nothing. Over a cell it is all that there is to say.
      if (!references$.getValue().length && props.opensPicker$.getValue() === undefined) return undefined
      if (isListHidden$.getValue() || !canChoose$.getValue()) return text('UI.LOADED.NO_ACCESS.TITLE')
      return !list || hasFailed$.getValue() ? text('CONTROLS.REFERENCES.ERRORS.COULD_NOT_LOAD_REFERENCES') : undefined
    }
    const isReadOnly = () =>
      readOnly$.getValue() || !childList$.getValue() || Boolean(childList$.getValue()?.deprecated_at)

    // ---- Changing them
    const { isUpdating$, whenUpdated, update } = followUpdates()
    const write = (references: readonly string[]) => update(save({ references: [...references] }))
    /** A cell opens the picker at once, before the store has said what is permitted. */
    const mayCreate = ({ id: listId, workspaceId }: List) =>
      peek(canCreate$) || store.currentUser().hasPermissions({ listId, workspaceId, permissions: toCreate })
    const AddReferenceDialog = async () => {
      const childList = peek(childList$)
      if (!childList) return null
      await whenUpdated()
      const allowCreation = peek(cell$).element.elementData?.allowCreation !== false && (await mayCreate(childList))
      return dialogs.createDialog(
        'SelectReferenceDialog',
        {
          childList,
          chosenUUIDs: peek(references$),
          allowCreation,
          ...(peek(props.opensPicker$) && { onTab: props.onTab }),
        },
        { mode: 'dropdown', containerKey: peek(props.dialogContainerKey$) },
      )
    }
    /** Null: the way back led out of the picker. */
    const addReferenceEntry = (entry: ListEntry | null) => {
      if (entry) props.onPicked()
      if (entry && !peek(references$).includes(entry.uuid)) void write([...peek(references$), entry.uuid])
    }
    const remove = ({ uuid }: ReferencedEntry) => void write(peek(references$).filter(other => other !== uuid))

    const hasEditableTitle = () => {
      const primary = peek(childElements$).find(({ isPrimary }) => isPrimary)
      return primary !== undefined && !isEntryValueReadOnlyForElement(primary)
    }
    /** The new entry refers back, and so stands here too. */
    async function createReference(): Promise<void> {
      const { entry, element } = peek(cell$)
      const childList = peek(childList$)
      const mirrorElementUUID = element.elementData?.mirrorElementUUID as string | undefined
      if (!childList || !mirrorElementUUID || peek(isUpdating$)) return
      const values = valuesFor({ uuid: mirrorElementUUID }, { references: [entry.uuid], references_sort: [entry] })
      // Its name is typed at once, while it is made and its dialog is still on its way.
      const letTypingGo = holdTypingForNextDialog()
      if (appConfig.getInContext('useDialogForCreationOfEntriesInList', { list: childList })) {
        const context = { list$: ObservableValue(childList), listElements$: childElements$, entryPrototype: values }
        const dialog = await appConfig.getInContext('getCreateEntryDialogForList', context)
        await dialog?.open().catch(ignoreCancel)
        letTypingGo()
        return
      }
      try {
        const creating = store.dispatch(store.entry({ listId: childList.id, uuid: createUUID() }).create(values))
        await update(creating)
        openEntry(scope, { list: childList, listEntry: await creating, beginsWithTitle: hasEditableTitle() })
      } catch (error) {
        letTypingGo()
        throw error
      }
    }

    const isAddReferenceDialogOpen$ = ObservableValue(beginsWithPicking(!peek(references$).length))
    // Over a cell a name is typed at once, and the next one right behind it.
    const canPick = () =>
      !peek(isAddReferenceDialogOpen$) &&
      !isReadOnly() &&
      peek(canChoose$) &&
      peek(cell$).element.elementData?.allowSearch !== false
    if (peek(props.opensPicker$)) {
      const pick = () => isAddReferenceDialogOpen$.setValue(true)
      scope.listen<Event>(document, typedAtPanel, () => canPick() && pick())
      scope.own(openByTyping(pick, () => isInPanel(document.activeElement) && canPick()))
    }
    const drawLine = (entry: ReferencedEntry) => {
      const { element, context } = cell$.getValue()
      const list = childList$.getValue()
      const canChange = !isReadOnly() && isReadable(entry)
      const tools = canChange && (
        <>
          <DragHandle name={entry.displayString ?? ''} />
          <RemoveButton
            name={entry.displayString}
            label={text('CONTROLS.REFERENCES.REMOVE_FROM_ELEMENT', { element: element.name })}
            onPress={() => remove(entry)}
          />
        </>
      )
      const swiped = canChange && (
        <SwipeAction icon="x" kind="destructive" onPress={() => remove(entry)}>
          {text('BUTTONS.REMOVE')}
        </SwipeAction>
      )
      return (
        <SwipeMenu right={swiped}>
          {isReadable(entry) ? (
            <EntryLine
              entry={entry}
              list={list}
              elements={childElements$.getValue()}
              context={context}
              icon="database"
              tools={tools}
              onPress={() => list && openEntry(scope, { list, listEntry: entry })}
            />
          ) : (
            <UnreadableLine />
          )}
        </SwipeMenu>
      )
    }
    return () => {
      const { element } = cell$.getValue()
      const { allowSearch, allowCreation, mirrorElementUUID } = element.elementData ?? {}
      const childList = childList$.getValue()
      const entryName = childList ? nameInSentence(childList) : ''
      const canChange = !isReadOnly()
      const problem = error()
      return (
        <PropertyValue kind="rows">
          {problem && (
            <Notice
              // A list that the user does not see, or that is archived, stays so: there is nothing to be done about it here.
              {...(hasFailed$.getValue() && { kind: 'error' })}
              action={
                hasFailed$.getValue() && (
                  <Button size="s" onPress={reload}>
                    {text('CONTROLS.TRY_AGAIN')}
                  </Button>
                )
              }
            >
              {problem}
            </Notice>
          )}
          <Sortable
            // Gone with the access, not a moment later.
            items={canChoose$.getValue() ? entries$.getValue() : []}
            axis="y"
            keyOf={({ uuid }) => uuid}
            isDisabled={!canChange}
            onDrop={({ target }) =>
              write(
                reorderPart(
                  peek(references$),
                  target.map(({ uuid }) => uuid),
                ),
              )
            }
          >
            {drawLine}
          </Sortable>
          <div class="ui-property__more">
            {references$.getValue().length > limit$.getValue() && (
              <Button
                kind="quiet"
                size="s"
                // On paper it tells that these are not all.
                class="ui-button--printed"
                onPress={() => limit$.setValue(peek(limit$) + step)}
              >
                {text('CONTROLS.REFERENCES.SHOW_MORE')}
              </Button>
            )}
            {canChange && canChoose$.getValue() && allowSearch !== false && (
              <DialogToggle
                opens={AddReferenceDialog}
                isOpen$={isAddReferenceDialogOpen$}
                onResult={addReferenceEntry}
                choosesSeveral={!props.opensPicker$.getValue()}
              >
                <Button kind="quiet" size="s" icon="plus" disabled={isUpdating$.getValue()}>
                  {text('CONTROLS.REFERENCES.ADD_REFERENCE', { entryName })}
                </Button>
              </DialogToggle>
            )}
            {canChange && canCreate$.getValue() && allowCreation !== false && Boolean(mirrorElementUUID) && (
              <Button kind="quiet" size="s" disabled={isUpdating$.getValue()} onPress={() => void createReference()}>
                {text('CONTROLS.REFERENCES.CREATE_A_NEW_ENTRY', { entryName })}
              </Button>
            )}
          </div>
        </PropertyValue>
      )
    }
  },
)
