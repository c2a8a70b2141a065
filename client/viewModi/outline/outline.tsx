/** `tavrik-outline`: a page or block with everything below it, written in place. */
import './outline.css'
import type { ComponentChildren } from 'preact'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  tavrikIsOnMobile,
  uniqueName,
} from '#client/core'
import { classes, makeVirtualScroller, VirtualScroller } from '#client/ui'
import type { List } from '#contract/lists'
import { OutlineRowContent } from './block-row'
import { makeKeys } from './editor/keys'
import { pasteInto } from './editor/paste'
import { createsBlockOnEnter } from './enter-setting'
import { KeyboardBar } from './keyboard-bar'
import { makeOutlineController, type OutlineController } from './outline-controller'
import type { OutlineRow } from './rows'
import { selectByMouse } from './selecting'
import { listenForSelectionKeys } from './selection-keys'
import { suggestWhileWriting } from './suggestions/suggestions'
import { SelectionToolbar } from './toolbar'

export interface OutlineProps {
  rootEntryUuid$: Observable<string>
  /** Whose children are hidden. Its own, unless given. */
  collapsedEntryUuids$?: ObservableValue<ReadonlySet<string>>
  /** Marked in the texts. */
  highlightMultiple$?: Observable<readonly string[]>
  /** Between the title of the page and its first block. */
  belowTitle?: ComponentChildren
  /** Behind the last block, where the screen has no room beside the outline. */
  belowBlocks?: ComponentChildren
  /** One of several in something that scrolls: it is as high as its blocks, and its root is a block like the others. */
  isPart?: boolean
}

export const Outline = component<OutlineProps>('tavrikOutline', (props, scope) => {
  const { notesList$ } = scope.service('QuillbrookCurrentNotebookService')
  return () => {
    const list = notesList$.getValue()
    return list && <OpenOutline key={list.id} list={list} {...(props as unknown as OutlineProps)} {...ofProps(props)} />
  }
})

/** Observables are handed on as they are, others with their present value. */
const ofProps = (props: {
  belowTitle$: Observable<ComponentChildren>
  belowBlocks$: Observable<ComponentChildren>
  isPart$: Observable<boolean | undefined>
  rootEntryUuid$: Observable<string>
  collapsedEntryUuids$: ObservableValue<ReadonlySet<string>>
  highlightMultiple$: Observable<readonly string[]>
}) => ({
  belowTitle: props.belowTitle$.getValue(),
  belowBlocks: props.belowBlocks$.getValue(),
  isPart: props.isPart$.getValue(),
  rootEntryUuid$: props.rootEntryUuid$,
  collapsedEntryUuids$: props.collapsedEntryUuids$,
  highlightMultiple$: props.highlightMultiple$,
})

const OpenOutline = component<OutlineProps & { list: List }>('tavrikOpenOutline', (props, scope) => {
  const list = peek(props.list$)
  const isPart = peek(props.isPart$) === true
  const given$ = props.collapsedEntryUuids$
  const outline = makeOutlineController(scope, {
    list,
    rootEntryUuid$: props.rootEntryUuid$,
    collapsedEntryUuids$: peek(given$) === undefined ? followCollapsed(scope, list) : given$,
  })
  const { writing, canEdit$ } = outline
  const container$ = ObservableValue<HTMLElement | null>(null)
  const findPaintedText = () => writing.field.closest('.tavrik-outline-view__writing')?.firstElementChild ?? undefined
  /** Nothing while it still shows what was there before the last key: its lines would be others. */
  const findPresentText = () => {
    const painted = findPaintedText()
    return painted?.textContent?.replace('\u200b', '') === writing.field.value ? painted : undefined
  }

  const suggestions = suggestWhileWriting(scope, outline, { findPaintedText })
  const keys = makeKeys(outline, {
    findPaintedText: findPresentText,
    createsBlockOnEnter: () => createsBlockOnEnter(scope),
    selectAllBlocks: () => selectionKeys?.selectAll(),
    focusBlock: uuid => selectionKeys?.focusBlock(uuid),
    onEdited: suggestions.refresh,
  })
  scope.listen(writing.field, 'keydown', keys.press)
  scope.listen(writing.field, 'beforeinput', keys.beforeInput)
  scope.listen<ClipboardEvent>(writing.field, 'paste', event => pasteInto(scope, outline, event))
  takeKeysWhileWriting(scope, outline)
  // Blocks that stand among others can be on the page twice: they are selected where they belong.
  const selectionKeys = isPart ? undefined : listenForSelectionKeys(scope, outline)
  const attach = directive(
    (element: HTMLElement) => {
      container$.setValue(element)
      return () => container$.setValue(null)
    },
    isPart ? () => undefined : selectByMouse(scope, outline),
  )
  const park = directive(writing.park)

  const renderRow = (row$: Observable<OutlineRow>) => (
    <OutlineRowContent
      {...{ outline, row$, isPart }}
      highlightMultiple$={props.highlightMultiple$}
      belowTitle={props.belowTitle$.getValue()}
      belowBlocks={props.belowBlocks$.getValue()}
    />
  )
  const renderBlocks = isPart ? makeFlow(outline, renderRow) : makeScroller(scope, outline, renderRow)
  return () => (
    <div
      class={classes('tavrik-outline', isPart && 'tavrik-outline--part')}
      // It has a bar of its own over the keyboard.
      tavrik-mobile-accessory-bar="false"
      ref={attach}
    >
      {renderBlocks()}
      <div class="tavrik-outline__parking" ref={park} />
      {canEdit$.getValue() && !tavrikIsOnMobile && <SelectionToolbar {...{ outline, container$, findPaintedText }} />}
      {tavrikIsOnMobile && writing.focused$.getValue() !== null && (
        <KeyboardBar outline={outline} onSuggest={suggestions.open} />
      )}
    </div>
  )
})

/** What people closed stays closed on this device. */
function followCollapsed(scope: Scope, { id }: List): ObservableValue<ReadonlySet<string>> {
  const stored$ = scope.PersistedObservableValue<readonly string[]>({
    key: `tavrik-collapsed-blocks--list-${id}`,
    value: [],
  })
  const collapsed$ = ObservableValue<ReadonlySet<string>>(new Set(peek(stored$)))
  scope.own(collapsed$.onChange(uuids => stored$.setValue([...uuids])))
  return collapsed$
}

/** The shortcuts of the page that hold while people type stay those of the page, but for undo. */
function takeKeysWhileWriting(scope: Scope, { writing }: OutlineController): void {
  const events = scope.service('TavrikGlobalEventService')
  const shortcuts = scope.service('ShortcutService')
  const { detailsViewPopupOrModalScope: ofPage } = shortcuts.shortcutsByView
  const isForPage = (event: KeyboardEvent) =>
    shortcuts.isGlobalShortcut(event) ||
    ofPage.shortcuts.some(
      ({ worksWhileTyping, variants }) =>
        worksWhileTyping && variants.some(variant => shortcuts.eventMatchesShortcutVariant(event, variant)),
    )
  const isForText = (event: Event) =>
    !(event instanceof KeyboardEvent) || !isForPage(event) || shortcuts.isUndo(event) || shortcuts.isRedo(event)
  let life: Scope | undefined
  scope.own(
    writing.focused$.stream(uuid => {
      if (uuid === null) {
        life?.end()
        life = undefined
      } else if (!life) {
        life = scope.child('keys while writing')
        life.own(events.requestExclusiveKeyListenerAccess(uniqueName('tavrik-outline-writing'), isForText))
      }
    }),
  )
}

type RenderRow = (row$: Observable<OutlineRow>) => ComponentChildren

const attributesOf = ({ type, level, hasChildren, isCollapsed, isSelected, entry, key }: OutlineRow) =>
  type === 'block'
    ? {
        role: 'treeitem' as const,
        'aria-level': level,
        'aria-expanded': hasChildren ? !isCollapsed : undefined,
        'aria-selected': isSelected,
        'outline-list-entry-uuid': entry.uuid,
      }
    : { role: 'presentation' as const, ...(key !== 'end' && { 'outline-list-entry-uuid': entry.uuid }) }

const classOf = ({ type, level, hasChildren, isCollapsed, isSelected, isWritten }: OutlineRow) =>
  classes(
    'tavrik-outline-view__row',
    isSelected && 'tavrik-outline-view__row--selected',
    isCollapsed && hasChildren && 'tavrik-outline-view__row--collapsed',
    type === 'title' && 'tavrik-outline-view__row--root-entry',
    type === 'end' && 'tavrik-outline-view__row--end',
    level === 1 && 'tavrik-outline-view__row--first-level',
    hasChildren && type === 'block' && 'tavrik-outline-view__row--parent',
    isWritten && type === 'block' && 'tavrik-outline-view__row--written tavrik-inline-edit-in-progress',
  )

function makeScroller(scope: Scope, outline: OutlineController, renderRow: RenderRow): () => ComponentChildren {
  const scroller = makeVirtualScroller<OutlineRow>(scope, { rows$: outline.rows$, rowHeight: 30 })
  outline.followFocus(uuid => {
    const rowIndex = peek(outline.rows$).placeOf(uuid)
    if (rowIndex >= 0) void scroller.scrollTo({ rowIndex, minimalMovement: true, padding: 40 })
  })
  return () => (
    <VirtualScroller
      scroller={scroller}
      role="tree"
      label={outline.textOf(outline.root$.getValue())}
      kindOf={({ type, isWritten }) => (isWritten ? 'written' : type)}
    >
      {(row$, placed) => {
        const row = row$.getValue()
        return (
          <div
            ref={placed}
            class={classes('ui-virtual-rows__row ui-virtual-rows__row--measured', classOf(row))}
            {...attributesOf(row)}
          >
            {renderRow(row$)}
          </div>
        )
      }}
    </VirtualScroller>
  )
}

/** Among others the root is a block like those below it. */
const FlowRow = component<{ row: OutlineRow; renderRow: RenderRow }>(
  'tavrikOutlineFlowRow',
  ({ row$, renderRow }, scope) => {
    const block$ = scope.ComputedObservableValue([row$], row => ({
      ...row,
      type: 'block' as const,
      level: row.level + 1,
    }))
    return () => (
      <div class={classOf(block$.getValue())} {...attributesOf(block$.getValue())}>
        {renderRow(block$)}
      </div>
    )
  },
)

/** For a few blocks among others. */
function makeFlow(outline: OutlineController, renderRow: RenderRow): () => ComponentChildren {
  return () => {
    const rows = outline.rows$.getValue()
    const shown = Array.from({ length: rows.length }, (_, index) => rows.at(index)).filter(row => row?.type !== 'end')
    return (
      <div role="tree" aria-label={outline.textOf(outline.root$.getValue())}>
        {shown.map(row => row && <FlowRow key={row.key} row={row} renderRow={renderRow} />)}
      </div>
    )
  }
}
