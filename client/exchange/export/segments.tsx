import './export.css'

interface SegmentsProps<T> {
  label: string
  value: T
  options: readonly { value: T; title: string }[]
  onChange: (value: T) => void
}

/** One of two or three, all in sight. The arrow keys move between them. */
export const Segments = <T extends string | boolean>({ label, value, options, onChange }: SegmentsProps<T>) => (
  <div class="tavrik-export__segments" role="radiogroup" aria-label={label}>
    {options.map(option => (
      <label key={String(option.value)}>
        <input type="radio" name={label} checked={option.value === value} onChange={() => onChange(option.value)} />
        <span>{option.title}</span>
      </label>
    ))}
  </div>
)
