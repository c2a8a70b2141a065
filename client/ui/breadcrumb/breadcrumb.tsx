/*
 * Draws a path in one line and moves what has no room into a dropdown. The measured width of the
 * `nav` goes into `width$`; together with the path it yields `shown$`, from which the first entry,
 * the dots and the last entries are drawn. Choosing a hidden entry in the dropdown calls the same
 * `onClick` as pressing a visible one.
 */
import './breadcrumb.css'
import { component, directive, type Observable, ObservableValue, observeSize } from '#client/core'
import { DialogToggle } from '../dialog/toggle'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import { selectDialog } from '../select/select-dialogs'
import { classes } from '../styles/classes'
import { type PathEntry, shortenPath } from './shorten-path'

interface BreadcrumbProps {
  path$: Observable<readonly PathEntry[]>
  /** Over the entries that have no room. */
  pathTitle$: Observable<string>
}

/** Where people are, in one line: what does not fit is found behind three dots. */
export const Breadcrumb = component<BreadcrumbProps>('tavrikUiBreadcrumb', ({ path$, pathTitle$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  // Until the first measurement there is room for nothing, so just the first entry and the dots
  // for the others are drawn.
  const width$ = ObservableValue(0)
  const measures = directive(observeSize({ width$ }))
  /** On the dots: whoever goes to a hidden place gets it. */
  let press: MouseEvent | undefined
  const shown$ = scope.ComputedObservableValue([path$, width$], shortenPath)

  const draw = (entry: PathEntry, isLast: boolean) => {
    const icon = iconOf(entry.iconClassNames)
    return (
      <li key={entry.key} class={classes('tavrik-ui-breadcrumb__path-entry-wrapper', entry.classNames)}>
        <button type="button" aria-current={isLast ? 'page' : undefined} onClick={entry.onClick}>
          {icon && <Icon name={icon} />}
          <span class="ui-truncate" dir="auto">
            {entry.title}
          </span>
        </button>
      </li>
    )
  }
  const drawMore = (hidden: readonly PathEntry[]) => {
    // The options are the path entries themselves, so the result of the dialog is the entry whose
    // `onClick` is to be called.
    const opens = () =>
      selectDialog(
        dialogs,
        {
          options: hidden,
          key: 'key',
          displayKey: 'title',
          getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
          title: pathTitle$.getValue(),
        },
        { mode: 'dropdown', preferredDropdownPositionX: 'right' },
      )
    // The dialog answers with an entry but no mouse event, which `onClick` requires. The click on
    // the dots is therefore kept before the result comes.
    return (
      <li key="more" class="tavrik-ui-breadcrumb__path-entry-wrapper tavrik-ui-breadcrumb__path-entry-wrapper--more">
        <DialogToggle opens={opens} onResult={entry => press && entry.onClick(press)}>
          <button type="button" aria-label={pathTitle$.getValue()} onClick={event => (press = event)}>
            ...
          </button>
        </DialogToggle>
      </li>
    )
  }
  return () => {
    // The first entry is marked as the current page only if it is the whole path. Otherwise the
    // mark goes to the end of `last`.
    const { first, hidden, last } = shown$.getValue()
    return (
      <nav ref={measures} aria-label={pathTitle$.getValue()}>
        <ol class="tavrik-ui-breadcrumb">
          {first && draw(first, !hidden.length && !last.length)}
          {hidden.length > 0 && drawMore(hidden)}
          {last.map((entry, index) => draw(entry, index === last.length - 1))}
        </ol>
      </nav>
    )
  }
})
