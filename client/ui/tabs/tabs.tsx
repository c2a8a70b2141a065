import './tabs.css'
import type { ComponentChildren, TargetedKeyboardEvent, VNode } from 'preact'
import { component, defineContext, directive, type ObservableValue, peek, type Stop } from '#client/core'
import { type Bound, type BoundInside, change } from '../controls/bound'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { Count } from '../marks/count'
import { tip } from '../marks/tooltip'
import { classes } from '../styles/classes'
import { marksWhenFull } from '../styles/marks-when-full'
import { markOf, slideFrom } from './slide'

type Key = string | number
interface Row {
  selected$: ObservableValue<Key | undefined>
  select: (key: Key) => void
}
const RowContext = defineContext<Row>('tabs')

interface TabsProps {
  label: string
  /** False: the mark jumps to the chosen tab. */
  animate?: boolean
  children: ComponentChildren
}

/**
 * One of several views of the same place. The arrow keys move between its `Tab`s, and the mark slides to the chosen
 * one.
 */
export const Tabs = component<BoundInside<Key | undefined> & TabsProps>(
  'tavrikUiTabs',
  ({ value$, onChange, label$, animate$, children$ }, scope) => {
    const select = (key: Key) => {
      if (key !== peek(value$)) change({ value$, onChange }, key)
    }
    scope.offer(RowContext, { selected$: value$, select })

    const slide = directive<HTMLElement>(row => {
      let forget: Stop = () => {}
      return value$.onChange(() => {
        forget()
        const before = selectedTab(row)
        if (!before || animate$.getValue() === false) return
        // The page still shows the tab before; the new one is chosen there after the next drawing.
        const start = markOf(before)
        forget = scope.after(0, () => {
          const next = selectedTab(row)
          if (next && next !== before) slideFrom(start, next)
        })
      })
    }, marksWhenFull)
    return () => (
      <div
        role="tablist"
        class="tavrik-ui-tabs ui-tabs"
        aria-label={label$.getValue()}
        ref={slide}
        onKeyDown={moveByKey}
      >
        {children$.getValue()}
      </div>
    )
  },
) as unknown as <K extends Key | undefined>(props: Bound<K> & TabsProps) => VNode

interface TabProps {
  /** The row's value while this tab is chosen. */
  of: Key
  icon?: IconName
  count?: number
  isDisabled?: boolean
  /** What a sign on it means. */
  description?: string | undefined
  children: ComponentChildren
}

export const Tab = component<TabProps>('tavrikUiTab', (props, scope) => {
  const { of$, icon$, count$, isDisabled$, description$, children$ } = props
  const row = scope.find(RowContext)
  if (!row) throw new Error('A Tab stands inside Tabs')
  return () => {
    const key = of$.getValue()
    const icon = icon$.getValue()
    const count = count$.getValue()
    const isSelected = row.selected$.getValue() === key
    const description = description$.getValue()
    return (
      <button
        type="button"
        role="tab"
        class={classes('tavrik-ui-tab ui-tab', isSelected && 'tavrik-ui-tab--selected')}
        aria-selected={isSelected}
        aria-description={description}
        {...tip(description)}
        tabIndex={isSelected ? 0 : -1}
        disabled={isDisabled$.getValue()}
        onClick={() => row.select(key)}
      >
        {icon && <Icon name={icon} />}
        {icon ? <span class="ui-tab__word ui-word">{children$.getValue()}</span> : children$.getValue()}
        {Boolean(count) && <Count value={count as number} />}
      </button>
    )
  }
})

const selectedTab = (row: Element) => row.querySelector<HTMLElement>('[aria-selected=true]')

function moveByKey(event: TargetedKeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]:not(:disabled)')]
  const forwards = getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  const backwards = forwards === 'ArrowLeft' ? 'ArrowRight' : 'ArrowLeft'
  const present = tabs.indexOf(document.activeElement as HTMLElement)
  const next = { Home: 0, End: -1, [forwards]: (present + 1) % tabs.length, [backwards]: present - 1 }[event.key]
  if (next === undefined) return
  event.preventDefault()
  // What the tab opens may listen for arrows too, and be there before this one has gone through the page.
  event.stopPropagation()
  const tab = tabs.at(next)
  // Where there is only one, a press on it means something else, such as its settings.
  if (!tab || tab === document.activeElement) return
  tab.focus()
  tab.click()
}
