/**
 * Dialogs as the rest of the client sees them: how one is defined, opened and closed.
 *
 * A dialog is one file. `client/lists/rename-list.dialog.tsx` holds `RenameListDialog`, and is loaded when it is first
 * opened:
 *
 *     export const RenameListDialog = defineDialog<{ list: List }, string>('RenameListDialog', ({ list$ }, scope,
 * $dialog) => {
 *       const name$ = ObservableValue(list$.getValue().name)
 *       $dialog.onSubmit(resolve => resolve(name$.getValue()))
 *       return () => (
 *         <>
 *           <DialogHeader title={text('LIST.RENAME')} submit={text('BUTTONS.SAVE')} />
 *           <DialogContent>…</DialogContent>
 *         </>
 *       )
 *     })
 *     declare module '#client/ui' {
 *       interface Dialogs { RenameListDialog: typeof RenameListDialog }
 *     }
 *
 * Whoever needs it asks: `const name = await TavrikUiDialogService.show('RenameListDialog', { list })`.
 */
import type { FunctionComponent } from 'preact'
import { component, type Draw, defineContext, type Live, type Observable, type Scope } from '#client/core'
import type { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DockMode } from '../dock/dock-settings'
import type { FormController } from '../field/form'

/** Every dialog that can be opened by its name; each file adds its own. */
// biome-ignore lint/suspicious/noEmptyInterface: the dialogs fill it
export interface Dialogs {}
export type DialogName = keyof Dialogs & string

export const dialogModes = ['modal', 'alert', 'dropdown', 'inline', 'overlay'] as const
export type DialogMode = (typeof dialogModes)[number]

/** All of them may be left out. A definition gives its own, whoever opens it may give others. */
export interface DialogOptions {
  /** For a page without a title of its own. */
  title?: string | (() => string)
  /** Without one it is modal. */
  mode?: DialogMode
  /** How wide it is beside a page; a phone decides for itself. */
  size?: 'small' | 'medium' | 'large' | 'extra-large'
  showHeader?: boolean
  submitOnEnter?: boolean | ((press: { event: KeyboardEvent }) => boolean)
  /** Whether it holds fields that are saved together. Modal dialogs do, unless they say otherwise. */
  isForm?: boolean
  /** It gives the focus to one of its fields, perhaps after it has loaded something. Forms do, unless they say otherwise. */
  bringsField?: boolean
  /** Its result is that of all pages before it, and ends them too. */
  isWizard?: boolean

  /** What a dropdown stands beside. */
  toggleElement?: Element | null
  preferredDropdownPositionX?: 'left' | 'right'
  preferredDropdownPositionY?: 'top' | 'bottom'
  /** Keeps a preferred bottom or right side even where there is too little room. */
  forcePreferredPosition?: boolean
  coverUpToggleElement?: boolean
  showDropdownArrow?: boolean
  /** In pixels; null for as much as there is room. */
  maxHeightInDropdownMode?: number | null
  maxWidthInDropdownMode?: number | null

  /** What holds an inline dialog. */
  inlineContainer?: Element
  shouldCloseOnClickOutsideInInlineMode?: boolean | ((click: { event: Event }) => boolean)

  /** Joins the open dialog with this key as its next page: `$dialog.containerKey`. */
  containerKey?: string
  /** It becomes the page that stays beside the others. */
  useAsMaster?: boolean
  /** It takes the place of the pages beside the master. */
  useAsDetails?: boolean
  /** An open dialog with the same value is used again instead of a second one. */
  recyclableAs?: string

  /** The name under which people's choice is kept whether it floats or stands beside the page. */
  dockableAs?: string
  preferredDockMode?: DockMode
  alwaysDocked?: boolean

  shouldCloseOnStateChange?: () => boolean
  /** Asked once it could open: whoever wanted it may have gone on while its code was fetched. */
  isStillWanted?: () => boolean
  swipeToDismiss?: boolean
  windowClassNames?: readonly string[]
  dialogClassNames?: readonly string[]
  onToggle?: (state: { isOpen: boolean }) => void
  onBeforeDestroy?: () => void
  onClosingAnimationComplete?: (reasonToClose?: string) => void
}

/**
 * What a page decides about each time that it is asked to close. Calling neither `resolve` nor `reject` keeps it open.
 */
export interface CloseRequest<Result> {
  readonly reasonToClose: string | undefined
  readonly isSubmit: boolean
  readonly isCancel: boolean
  /** Whoever stays open over a mistake keeps the press elsewhere from what lies there: it could take the dialog away. */
  holdPress(): void
  resolve(result: Result): void
  /** Without a value the opener hears the reason. */
  reject(value?: unknown): void
}
/** May take its time, such as for saving; until it is done the dialog hears of no other request. */
export type CloseHandler<Result> = (request: CloseRequest<Result>) => unknown

/** A page's own dialog, from inside. */
export interface DialogHandle<Result = null> {
  readonly id: string
  readonly mode: DialogMode
  /** Whoever opens another dialog with it adds a page to this one. */
  readonly containerKey: string
  readonly isMaster: boolean
  readonly docked$: Observable<boolean>
  readonly dockableAs: string | undefined
  readonly windowClassNames: readonly string[]
  readonly dialogClassNames: readonly string[]
  /** Why a dialog is asked to close. Callers may give reasons of their own. */
  readonly reasonsToClose: typeof reasonsToCloseDialog

  /**
   * The usual way to a result: called when people submit. Not calling `resolve` keeps the dialog open; cancelling
   * always closes it.
   */
  onSubmit(answer: (resolve: (result: Result) => void, reasonToClose?: string) => unknown): void
  /**
   * The same for a page that does something once, such as making a copy: only its own button does it. The one that leads
   * back, which keeps the settings of other pages, leaves.
   */
  onConfirm(answer: (resolve: (result: Result) => void) => unknown): void
  /** These two hear nothing until the form is filled rightly. */
  checkFirst(form: Pick<FormController, 'check'>): void
  /** Submits with this result, whatever `onSubmit` would answer. */
  finish(result: Result): Promise<void>
  submit(reasonToClose?: string): Promise<void>
  cancel(reasonToClose?: string): Promise<void>
  /** Decides about cancelling too, such as for asking about unsaved changes. */
  setCloseHandler(handler: CloseHandler<Result>): void

  setHeaderVisibility(isVisible: boolean): void
  dock(): void
  undock(): void
  /** After the content changed its size in a way that nobody can see. */
  updateScrollbar(): void
}

/** A dialog that is ready to be opened, once or many times. */
export interface Dialog<Result = null> {
  /** Rejects with the reason when people leave it. Who doesn't wait for the end need not catch that. */
  open(options?: DialogOptions): Promise<Result>
  /** These two are for the opening that came last. */
  submit(reasonToClose?: string): Promise<void>
  cancel(reasonToClose?: string): Promise<void>
  /** What was opened from it stays open behind it. */
  comeToFront(): Promise<void>
}

/** What `defineDialog` makes: a component that knows how it likes to be shown. */
export type DialogComponent<Input, Result> = FunctionComponent<Input> & {
  readonly options: DialogOptions
  /** Only for the type checker. */
  readonly result?: Result
}
// biome-ignore lint/suspicious/noExplicitAny: whatever its input and result are
export type AnyDialog = DialogComponent<any, any>

type DefinitionOf<D extends DialogName | AnyDialog> = D extends DialogName ? Dialogs[D] : D
export type DialogResultOf<D extends DialogName | AnyDialog> =
  DefinitionOf<D> extends DialogComponent<never, infer Result> ? Result : never
type InputOf<D extends DialogName | AnyDialog> =
  DefinitionOf<D> extends DialogComponent<infer Input, unknown> ? Input : never
/** The input, and what this opening wants to have otherwise. An input that is still on its way delays the opening. */
export type DialogArguments<D extends DialogName | AnyDialog> =
  Record<never, never> extends InputOf<D>
    ? [input?: InputOf<D> | Promise<InputOf<D>>, options?: DialogOptions]
    : [input: InputOf<D> | Promise<InputOf<D>>, options?: DialogOptions]

export const DialogHandleContext = defineContext<DialogHandle<never>>('dialog handle')

/** The dialog around a component, for what is used inside and outside of dialogs. */
export const dialogAround = (scope: Scope): DialogHandle<unknown> | undefined =>
  scope.find(DialogHandleContext) as DialogHandle<unknown> | undefined

type SetUpDialog<Input, Result> = (props: Live<Input>, scope: Scope, $dialog: DialogHandle<Result>) => Draw

export function defineDialog<Input extends object = object, Result = null>(
  name: string,
  ...given: [SetUpDialog<Input, Result>] | [DialogOptions, SetUpDialog<Input, Result>]
): DialogComponent<Input, Result> {
  const [options, setUp] = given.length === 2 ? given : [{}, given[0]]
  const Page = component<Input>(name, (props, scope) =>
    setUp(props, scope, dialogAround(scope) as DialogHandle<Result>),
  )
  return Object.assign(Page, { options })
}
