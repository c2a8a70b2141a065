import './check.css'
import type { ComponentChildren, VNode } from 'preact'
import { component, defineContext, type ObservableValue } from '#client/core'
import { type Bound, type BoundInside, change } from './bound'
import { attributesOf, Beside, type BoxProps } from './box'

interface Group {
  name: string
  value$: ObservableValue<unknown>
  choose: (value: unknown) => void
}
const GroupContext = defineContext<Group>('radio buttons')
let groups = 0

interface RadiosProps {
  label: string
  children: ComponentChildren
}

/** One value out of a few that are all in sight; the arrow keys move between them. */
export const Radios = component<BoundInside<unknown> & RadiosProps>(
  'tavrikUiRadios',
  ({ value$, onChange, label$, children$ }, scope) => {
    scope.offer(GroupContext, {
      name: `tavrik-ui-radio-${++groups}`,
      value$,
      choose: value => change({ value$, onChange }, value),
    })
    return () => (
      <div role="radiogroup" class="ui-choices" aria-label={label$.getValue()}>
        {children$.getValue()}
      </div>
    )
  },
) as unknown as <T>(props: Bound<T> & RadiosProps) => VNode

interface RadioProps extends BoxProps {
  /** The group's value while this one is chosen. */
  of: unknown
  /** The words beside it, which can be pressed as well. */
  children?: ComponentChildren
}

export const Radio = component<RadioProps>('tavrikUiRadio', (props, scope) => {
  const group = scope.find(GroupContext)
  if (!group) throw new Error('A Radio stands inside Radios')
  return () => (
    <Beside words={props.children$.getValue()}>
      <input
        type="radio"
        class="tavrik-ui-radio ui-check ui-check--radio"
        name={group.name}
        checked={group.value$.getValue() === props.of$.getValue()}
        {...attributesOf(props)}
        onChange={() => group.choose(props.of$.getValue())}
      />
    </Beside>
  )
})
