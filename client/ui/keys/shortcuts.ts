/**
 * Every keyboard shortcut. A scope is what one screen listens for; of two shortcuts with the same keys the upper one
 * wins.
 * What a variant holds besides its keys, such as `direction`, reaches the screen with the action.
 */
import { EventKeyCodes as keys, type TextKey } from '#client/core'

export interface Keys {
  /** As the event names it. Shift is in the name already, and not compared. */
  key?: string
  keyCode?: number
  ctrl?: boolean
  meta?: boolean
  alt?: boolean
  shift?: boolean
  /** Only on such a device. */
  platform?: { mac: boolean }
}
export type Variant = Keys & { readonly [parameter: string]: unknown }

export interface Shortcut {
  action: string
  descriptionTranslationId: TextKey
  /** Else its keys belong to the text while people write one. */
  worksWhileTyping?: boolean
  /** Named for people only: something else hears these keys. */
  isHeardElsewhere?: boolean
  variants: readonly Variant[]
}
export interface ShortcutScope {
  descriptionTranslationId: TextKey
  shortcuts: readonly Shortcut[]
}

export const AMOUNT_AS_MUCH_AS_POSSIBLE = 'AMOUNT_AS_MUCH_AS_POSSIBLE'
export const AMOUNT_ONE_PAGE = 'AMOUNT_ONE_PAGE'

/** With Ctrl, and with Cmd on a Mac. */
const command = <const V extends readonly Variant[]>(...variants: V) =>
  variants.flatMap((variant: V[number]) => [
    { ...variant, ctrl: true, platform: { mac: false } },
    { ...variant, meta: true, platform: { mac: true } },
  ])

/** The same keys move the selection, and with Shift extend it. */
const moving = <const V extends readonly Variant[]>(variants: V) =>
  variants.map((variant: V[number]) => ({ ...variant, extend: false as const }))
const extending = <const V extends readonly Variant[]>(variants: V) =>
  variants.map((variant: V[number]) => ({ ...variant, shift: true, extend: true as const }))

const alt = <const V extends readonly Variant[]>(...variants: V) =>
  variants.map((variant: V[number]) => ({ ...variant, alt: true }))

const up = { keyCode: keys.UpArrow, direction: -1, amount: 1 } as const
const down = { keyCode: keys.DownArrow, direction: 1, amount: 1 } as const
const back = { keyCode: keys.LeftArrow, direction: -1, amount: 1 } as const
const forward = { keyCode: keys.RightArrow, direction: 1, amount: 1 } as const

const throughPages = [
  up,
  down,
  { keyCode: keys.PageUp, direction: -1, amount: AMOUNT_ONE_PAGE },
  { keyCode: keys.PageDown, direction: 1, amount: AMOUNT_ONE_PAGE },
] as const

const throughRows = [
  ...throughPages,
  { keyCode: keys.Home, direction: -1, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
  { keyCode: keys.End, direction: 1, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
] as const

const allWays = [
  { keyCode: keys.LeftArrow, directionX: -1, directionY: 0, amount: 1 },
  { keyCode: keys.RightArrow, directionX: 1, directionY: 0, amount: 1 },
  { keyCode: keys.UpArrow, directionX: 0, directionY: -1, amount: 1 },
  { keyCode: keys.DownArrow, directionX: 0, directionY: 1, amount: 1 },
] as const

const towards = [
  { keyCode: keys.LeftArrow, direction: 'left' },
  { keyCode: keys.RightArrow, direction: 'right' },
  { keyCode: keys.UpArrow, direction: 'up' },
  { keyCode: keys.DownArrow, direction: 'down' },
] as const

const movedPixels = 10

const select = { action: 'SELECT', descriptionTranslationId: 'SHORTCUTS.SELECT' } as const
const extendSelection = { action: 'SELECT', descriptionTranslationId: 'SHORTCUTS.EXTEND_SELECTION' } as const
const selectAll = {
  action: 'SELECT_ALL',
  descriptionTranslationId: 'SHORTCUTS.SELECT_ALL',
  variants: command({ keyCode: keys.A }),
} as const
const reorder = { action: 'REORDER', descriptionTranslationId: 'SHORTCUTS.REORDER' } as const
/** The focused card's own key. */
const lift = {
  action: 'LIFT',
  descriptionTranslationId: 'SHORTCUTS.LIFT',
  isHeardElsewhere: true,
  variants: [{ keyCode: keys.Space }],
} as const
const fold = { action: 'FOLD', descriptionTranslationId: 'SHORTCUTS.FOLD' } as const

const defineScopes = <const Scopes extends Record<string, ShortcutScope>>(scopes: Scopes) => scopes

export const shortcutScopes = defineScopes({
  globalScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.GLOBAL',
    shortcuts: [
      {
        action: 'OPEN_QUICK_ADD',
        descriptionTranslationId: 'SHORTCUTS.QUICK_ADD.OPEN',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.Space, shift: true }),
      },
      {
        action: 'OPEN_SHORTCUT_DIALOG',
        descriptionTranslationId: 'SHORTCUTS.SHORTCUT_MODAL.OPEN',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.K }),
      },
      {
        action: 'OPEN_GLOBAL_SEARCH',
        descriptionTranslationId: 'SHORTCUTS.GLOBAL_SEARCH.OPEN',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.F }),
      },
      {
        action: 'UNDO',
        descriptionTranslationId: 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDO',
        variants: command({ keyCode: keys.Z }),
      },
      {
        action: 'REDO',
        descriptionTranslationId: 'RICH_TEXT_EDITOR.BUTTON_BAR.REDO',
        variants: [
          { keyCode: keys.Y, ctrl: true, platform: { mac: false } },
          { keyCode: keys.Z, meta: true, shift: true, platform: { mac: true } },
        ],
      },
    ],
  },
  modalScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.DIALOG',
    shortcuts: [
      {
        action: 'CLOSE',
        descriptionTranslationId: 'SHORTCUTS.CLOSE',
        worksWhileTyping: true,
        variants: [{ keyCode: keys.ESC }],
      },
      { action: 'SUBMIT', descriptionTranslationId: 'SHORTCUTS.SUBMIT', variants: [{ keyCode: keys.Enter }] },
      {
        action: 'SUBMIT_MULTILINE',
        descriptionTranslationId: 'SHORTCUTS.SUBMIT_MULTILINE',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.Enter }),
      },
      // No dialog deletes anything by a key.
      { action: 'DELETE', descriptionTranslationId: 'SHORTCUTS.DELETE', variants: [] },
    ],
  },
  globalListScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.LIST',
    shortcuts: [
      selectAll,
      { action: 'CLEAR', descriptionTranslationId: 'SHORTCUTS.CLEAR_SELECTION', variants: [{ keyCode: keys.ESC }] },
      {
        action: 'INLINE_EDIT_OR_BULK_ACTION',
        descriptionTranslationId: 'SHORTCUTS.EDIT',
        variants: [{ keyCode: keys.F2 }],
      },
      {
        action: 'OPEN_DETAILS_VIEW',
        descriptionTranslationId: 'SHORTCUTS.OPEN_ENTRY',
        variants: [{ keyCode: keys.Enter }],
      },
      {
        action: 'DELETE',
        descriptionTranslationId: 'SHORTCUTS.ARCHIVE',
        variants: [{ keyCode: keys.Delete }, { keyCode: keys.Backspace }],
      },
      {
        action: 'PRINT_LIST',
        descriptionTranslationId: 'SHORTCUTS.PRINT',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.P }),
      },
    ],
  },
  detailsViewPopupOrModalScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.ENTRY',
    shortcuts: [
      { action: 'SWITCH_ITEM', descriptionTranslationId: 'SHORTCUTS.SWITCH_ENTRY', variants: alt(up, down) },
      { action: 'TOGGLE_MODE', descriptionTranslationId: 'SHORTCUTS.DOCK', variants: alt({ keyCode: keys.M }) },
      {
        action: 'PRINT_ENTRY',
        descriptionTranslationId: 'SHORTCUTS.PRINT',
        worksWhileTyping: true,
        variants: command({ keyCode: keys.P }),
      },
    ],
  },
  /** To be looked up. The table knows by the cell what a key means. */
  tableViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.TABLE_VIEW',
    shortcuts: [
      { ...select, variants: [...throughRows, back, forward] },
      { ...extendSelection, variants: extending(throughPages) },
      {
        action: 'SWITCH_FIELD',
        descriptionTranslationId: 'SHORTCUTS.SWITCH_FIELD',
        variants: [{ keyCode: keys.Tabulator }, { keyCode: keys.Tabulator, shift: true }],
      },
      {
        action: 'START_EDIT',
        descriptionTranslationId: 'SHORTCUTS.EDIT',
        variants: [{ keyCode: keys.Enter }, { keyCode: keys.F2 }],
      },
      { action: 'TICK', descriptionTranslationId: 'SHORTCUTS.TICK', variants: [{ keyCode: keys.Space }] },
      { action: 'COPY', descriptionTranslationId: 'SHORTCUTS.COPY', variants: command({ key: 'C' }) },
      { action: 'PASTE', descriptionTranslationId: 'SHORTCUTS.PASTE', variants: command({ key: 'V' }) },
      { action: 'DELETE', descriptionTranslationId: 'SHORTCUTS.ARCHIVE', variants: [{ keyCode: keys.Delete }] },
    ],
  },
  kanbanViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.KANBAN_VIEW',
    shortcuts: [
      { ...select, variants: moving(throughRows) },
      { ...extendSelection, variants: extending(throughRows) },
      {
        action: 'SELECT_SECTION',
        descriptionTranslationId: 'SHORTCUTS.SELECT_COLUMN',
        variants: [
          { keyCode: keys.LeftArrow, directionX: -1, amount: 1 },
          { keyCode: keys.RightArrow, directionX: 1, amount: 1 },
        ],
      },
      { ...reorder, variants: alt(...allWays) },
      lift,
    ],
  },
  groupedEntriesScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.LIST_VIEW',
    shortcuts: [
      { ...select, variants: moving(throughRows) },
      { ...extendSelection, variants: extending(throughRows) },
      { ...reorder, variants: alt(up, down) },
      lift,
    ],
  },
  ganttViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.GANTT_VIEW',
    shortcuts: [
      { ...select, variants: moving(allWays) },
      { ...extendSelection, variants: extending(allWays) },
      {
        action: 'START_EDIT',
        descriptionTranslationId: 'SHORTCUTS.EDIT',
        variants: [{ keyCode: keys.F2, allowBulkAction: true }],
      },
      { action: 'MOVE_DATES', descriptionTranslationId: 'SHORTCUTS.MOVE_DATES', variants: alt(back, forward) },
    ],
  },
  hierarchyViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.HIERARCHY_VIEW',
    shortcuts: [
      { ...select, variants: moving(throughRows) },
      { ...extendSelection, variants: extending(throughRows) },
      { ...reorder, variants: alt(up, down) },
      {
        action: 'CHANGE_DEPTH',
        descriptionTranslationId: 'SHORTCUTS.CHANGE_DEPTH',
        variants: alt(back, forward),
      },
      { ...fold, variants: [back, forward] },
      lift,
    ],
  },
  mindmapViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.MINDMAP_VIEW',
    shortcuts: [
      { ...select, variants: moving(towards) },
      { ...extendSelection, variants: extending(towards) },
      selectAll,
      {
        action: 'ADD_NODE',
        descriptionTranslationId: 'SHORTCUTS.ADD_NODE',
        variants: [
          { keyCode: keys.Tabulator, createNew: true, asSibling: false },
          { keyCode: keys.Enter, shift: true, createNew: true, asSibling: true },
        ],
      },
      {
        action: 'MOVE_NODE',
        descriptionTranslationId: 'SHORTCUTS.MOVE_NODE',
        variants: alt(...allWays).map(variant => ({ ...variant, amount: movedPixels })),
      },
      { ...fold, variants: command(back, forward) },
      {
        action: 'ZOOM',
        descriptionTranslationId: 'SHORTCUTS.ZOOM',
        variants: [
          { key: '+', zoom: 'in' },
          { key: '-', zoom: 'out' },
        ],
      },
      {
        action: 'DELETE_NODE',
        descriptionTranslationId: 'SHORTCUTS.ARCHIVE',
        variants: [{ keyCode: keys.Delete }, { keyCode: keys.Backspace }],
      },
    ],
  },
})

export type ShortcutScopeName = keyof typeof shortcutScopes
type ShortcutIn<Name extends ShortcutScopeName> = (typeof shortcutScopes)[Name]['shortcuts'][number]
type ActionOf<S> = S extends { isHeardElsewhere: true }
  ? never
  : S extends { action: infer Type; variants: readonly (infer V)[] }
    ? { type: Type } & (V extends unknown ? Omit<V, keyof Keys> : never)
    : never
/**
 * What a screen with this scope hears: the action's name as `type`, and the parameters of the keys that were pressed.
 */
export type ShortcutAction<Name extends ShortcutScopeName> = ActionOf<ShortcutIn<Name>>
