import type { FunctionComponent } from 'preact'
import type { ObservableValue } from '#client/core'

/**
 * What a control shows and changes. Shared, it is an observable: `<Switch value$={isOpen$} />`. Where it belongs to
 * somebody else, such as the store, it is a plain value: `<Switch value={user.isOpen} onChange={save} />`.
 */
export type Bound<T> = ({ value$: ObservableValue<T>; value?: never } | { value: T; value$?: never }) & {
  /**
   * Hears of every change that the person makes. When it answers false or fails, at once or later, the control goes
   * back.
   */
  onChange?: (value: T) => unknown
}

/** A bound control as its set-up sees it: either way `value$` can be read and set. */
export interface BoundInside<T> {
  value$: ObservableValue<T>
  onChange?: (value: T) => unknown
}

/** A component that can be used with either form. A type alone: no part of the page waits for another to make it so. */
export type BoundControl<T, P extends object = object> = FunctionComponent<Bound<T> & P>

export async function change<T>({ value$, onChange }: Required<BoundInside<T>>, next: T): Promise<void> {
  const before = value$.getValue()
  const goBack = () => {
    if (value$.getValue() === next) value$.setValue(before)
  }
  value$.setValue(next)
  try {
    if ((await onChange(next)) === false) goBack()
  } catch (error) {
    goBack()
    throw error
  }
}
