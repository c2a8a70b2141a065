import './load.css'

interface ProgressProps {
  /** From 0 to 1 */
  value: number
  /** What it measures, for people who can't see it. */
  label: string
  color?: string
}

export function Progress({ value, label, color }: ProgressProps) {
  const percent = Math.round(Math.min(Math.max(value, 0), 1) * 100)
  return (
    <span
      class="ui-progress"
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      data-color={color}
    >
      <span style={{ width: `${percent}%` }} />
    </span>
  )
}
