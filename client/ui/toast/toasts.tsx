/*
 * Draws the toasts that ToastService holds in `toasts$` into one section at the end of the body.
 * The list hands each box the observable of its toast, keyed by id, and the box draws its buttons
 * from the flags on the toast of that moment. List and boxes share one `way`, which remembers
 * where the focus was: the section lets F6 in, and a box that goes while it holds the focus sends
 * it back there. A button passes its press on to the callback on the toast, or to `reload` where a
 * reload button has none.
 */
import './toast.css'
import {
  component,
  directive,
  leaving,
  mount,
  type Needs,
  type Observable,
  peek,
  Scope,
  ServicesContext,
  type Stop,
  TavRepeat,
  text,
} from '#client/core'
import { MenuDialog } from '../action-sheet/menu'
import { Button } from '../button/button'
import { DialogToggle } from '../dialog/toggle'
import { Icon } from '../icons/icon'
import { findIcon } from '../icons/late-class-names'
import { Spinner } from '../load/spinner'
import { tip } from '../marks/tooltip'
import { classes } from '../styles/classes'
import { placeToasts, standsAboveLines } from './keep-clear'
import type { Toast } from './toast-service'
import { makeWayByKeys } from './way-by-keys'

/** There from the start and empty: what appears in it is read out, what came along with it would not be. */
export function showToasts({ Injector }: Needs<'Injector'>): void {
  const scope = new Scope('toasts')
  // Toasts asks its scope for ToastService as soon as it is made, so the services have to be
  // offered before the mount.
  scope.offer(ServicesContext, Injector)
  const element = document.createElement('tavrik-ui-toasts')
  document.body.append(element)
  mount(scope, element, <Toasts />)
}

export const Toasts = component('tavrikUiToasts', (_, scope) => {
  const { toasts$ } = scope.service('ToastService')
  // One for the whole list: the place that F6 remembers on the way in is the one that a closing
  // box returns to. One per box would have nothing to go back to.
  const way = makeWayByKeys(scope)
  const reachable = directive(way.leadsHere, standsAboveLines)
  return () => (
    <section
      ref={reachable}
      class="ui-toasts"
      aria-label={text('TOASTS.TITLE')}
      aria-live="polite"
      keep-dialogs-open-on-click
    >
      <div class="ui-toasts__stack">
        <TavRepeat each$={toasts$} by="id">
          {toast$ => <ToastBox toast$={toast$} leadsBack={way.leadsBack} />}
        </TavRepeat>
      </div>
    </section>
  )
})

interface ToastBoxProps {
  toast$: Observable<Toast>
  leadsBack: (box: HTMLElement) => Stop
}

const icons = { success: 'circle-check', warning: 'alert-triangle', error: 'alert-circle' } as const

/**
 * `leadsBack` does nothing when the box comes. It answers with a function for the end, which moves
 * the focus only if it lies in this box, so a toast that goes by itself does not disturb somebody
 * who types elsewhere.
 */
const ToastBox = component<ToastBoxProps>('tavrikUiToast', ({ toast$, leadsBack }, scope) => {
  const appears = directive<HTMLElement>(leaving, leadsBack, box => {
    // Lines may have moved since the last one.
    placeToasts()
    // The toast is looked up at the time of the click, so one that was replaced under the same id
    // gets its present `onClick`. A press on the button of the menu opens that menu and must not
    // count as a click on the toast.
    return scope.listen<MouseEvent>(box, 'click', event => {
      const isForMenu = (event.target as Element).closest('[aria-haspopup]')
      if (!isForMenu) peek(toast$).onClick?.(event)
    })
  })
  return () => {
    const toast = toast$.getValue()
    const { title, message, showSpinner } = toast
    // Only the types that have an icon count. "warning" gives `ui-toast--warning` and
    // "alert-triangle"; another type, or none, gives no class of a type and "info-circle".
    const type = toast.type && toast.type in icons ? toast.type : undefined
    // `makeWayByKeys` finds the boxes by the class `ui-toast` and steps through the `button`
    // elements inside. Without that class F6 would pass a toast by.
    return (
      <div
        ref={appears}
        class={classes(
          'tavrik-ui-toast ui-toast',
          type && `tavrik-ui-toast-${type} ui-toast--${type}`,
          toast.customDropdown && 'ui-toast--with-menu',
        )}
        aria-atomic="true"
      >
        {showSpinner ? <Spinner /> : <Icon name={type ? icons[type] : 'info-circle'} size="m" />}
        <div class="ui-toast__main ui-edge" dir="auto">
          {title && <div class="ui-toast__title">{title}</div>}
          {message && <div class={title && 'ui-secondary'}>{message}</div>}
        </div>
        <Buttons toast={toast} />
      </div>
    )
  }
})

function Buttons({ toast }: { toast: Toast }) {
  const {
    showLinkButton,
    showCustomButton,
    showReloadButton,
    showOkayButton,
    customDropdown,
    showDismissButton,
    showSpinner,
    onClick,
  } = toast
  // The order here is the order on the screen, and so that of F6 within a toast. A flag that is
  // off leaves false or undefined in the list, which the filter takes out before anything is read
  // from it.
  const buttons = [
    showLinkButton && { title: toast.linkText, hint: toast.linkButtonTitle, press: toast.onLinkButtonClicked },
    showCustomButton && {
      title: toast.customButtonText,
      hint: toast.customButtonTitle,
      icon: findIcon(toast.customButtonIcon),
      press: toast.onCustomButtonClicked,
    },
    showReloadButton && {
      title: toast.reloadButtonTitle ?? text('TOASTS.RELOAD'),
      press: toast.onReloadButtonClicked ?? reload,
    },
    showOkayButton && { title: toast.okayButtonTitle ?? text('TOASTS.OKAY'), press: toast.onOkayButtonClicked },
  ].filter(button => button !== undefined && button !== false)
  // A toast that reacts to clicks can be closed as well, even if it did not ask for the button.
  // With only `onClick`, a success toast gets the button with the class `ui-toast__close-by-key`,
  // an error or a warning without it.
  const canClose = showDismissButton || Boolean(onClick)
  // Also where nobody thought of it: what was under way and has become a result must not stay for ever.
  const isStuck = !canClose && !buttons.length && !customDropdown && !showSpinner
  // These don't go by themselves, and nobody guesses that a click anywhere closes them.
  const isLasting = toast.type === 'error' || toast.type === 'warning'
  // Marks the event before the toast goes, so that whoever handles it later can tell by
  // `defaultPrevented`.
  const close = (event: MouseEvent) => {
    event.preventDefault()
    toast.dismiss()
  }
  return (
    <div class="ui-toast__buttons">
      {buttons.map(({ title, hint, icon, press }, index) => (
        <Button
          key={index}
          size="s"
          kind={toast.type === 'error' ? undefined : 'quiet'}
          icon={icon}
          aria-label={title ? undefined : hint}
          {...tip(hint || undefined)}
          onPress={event => press?.(event, toast)}
        >
          {title}
        </Button>
      ))}
      {customDropdown && <ToastMenu dropdown={customDropdown} />}
      {(canClose || isStuck) && (
        <Button
          size="s"
          kind="quiet"
          icon="x"
          label={text('TOASTS.CLOSE')}
          class={showDismissButton || isStuck || isLasting ? undefined : 'ui-toast__close-by-key'}
          onPress={close}
        />
      )}
    </div>
  )
}

/**
 * Stands in where a toast brings no `onReloadButtonClicked`. An event that is already marked as
 * handled leaves both the toast and the page alone.
 */
function reload(event: MouseEvent, toast: Toast): void {
  if (event.defaultPrevented) return
  toast.dismiss()
  location.reload()
}

const ToastMenu = component<{ dropdown: NonNullable<Toast['customDropdown']> }>(
  'tavrikUiToastMenu',
  ({ dropdown$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    // A function and not a list: the options are read when it is called, so a dropdown that has
    // changed since the toast came shows its present ones.
    const items = () => dropdown$.getValue().options.map(option => ({ title: option.text, onPress: option.onClick }))
    // Copied into a new array, as the options of MenuDialog are shared by everyone who opens it.
    const windowClassNames = [...(MenuDialog.options.windowClassNames ?? []), 'tavrik-custom-toast-dropdown-window']
    return () => (
      <DialogToggle opens={() => dialogs.createDialog(MenuDialog, { items }, { windowClassNames })}>
        <Button
          size="s"
          kind="quiet"
          icon={findIcon(dropdown$.getValue().iconClass)}
          label={dropdown$.getValue().title}
        />
      </DialogToggle>
    )
  },
)
