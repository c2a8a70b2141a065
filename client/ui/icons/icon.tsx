import './icon.css'
import { icons as used } from 'virtual:icons'
import { component, keepTrying, ObservableValue } from '#client/core'
import { fileOfIcon } from './icon-files.mjs'
import type { IconName } from './names'

interface IconProps {
  name: IconName
  /** Usually the place decides: 16 px in text, 14 in chips. `m` is for toasts, `l` for phones. */
  size?: 'm' | 'l'
  /** A name of the palette or a stored colour. */
  color?: string
  /** Only for an icon that says something that no word beside it says. */
  label?: string
}

/** What points back or forward turns round where people read from right to left. */
const points = /^(chevrons?|caret|arrow(-narrow|-bar|-bar-to|-move)?)-(left|right)(-filled)?$/

export function Icon({ name, size, color, label }: IconProps) {
  const drawing = used[name]
  if (drawing === undefined) return <RareIcon key={name} name={name} size={size} color={color} label={label} />
  const [lines, areas] = drawing.split('|')
  return (
    <svg
      class={`ui-icon${size ? ` ui-icon--${size}` : ''}${points.test(name) ? ' ui-icon--turn' : ''}`}
      viewBox="0 0 24 24"
      data-color={color}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      {lines && <path d={lines} />}
      {areas && <path d={areas} fill="currentColor" stroke={lines ? undefined : 'none'} />}
    </svg>
  )
}

const loadOthers = async () => (await import('virtual:icons/others')).default

/** Fetches every icon there is, for people who look for one, and answers with their names. */
export async function loadAllIcons(): Promise<IconName[]> {
  const files = await Promise.all((await loadOthers()).map(open => open()))
  Object.assign(used, ...files.map(({ default: drawings }) => drawings))
  return Object.keys(used).sort() as IconName[]
}

/** One that no source names: its drawing is fetched first, and kept for all that follow. */
const RareIcon = component<IconProps>('tavrikUiRareIcon', ({ name$, size$, color$, label$ }, scope) => {
  const name = name$.getValue()
  const isHere$ = ObservableValue(false)
  keepTrying(scope, async () => {
    const file = await (await loadOthers())[fileOfIcon(name)]?.()
    used[name] = file?.default[name] ?? ''
    isHere$.setValue(true)
  })()
  return () =>
    isHere$.getValue() ? (
      <Icon name={name} size={size$.getValue()} color={color$.getValue()} label={label$.getValue()} />
    ) : (
      <span class="ui-icon" />
    )
})
