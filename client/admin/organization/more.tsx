import './administration.css'
import type { ComponentChildren } from 'preact'
import { component, ObservableValue, text } from '#client/core'
import { Button } from '#client/ui'

interface MoreProps {
  rows: readonly ComponentChildren[]
  /** How many are shown at first, and more with each press. */
  step?: number
}

/** The first of many rows, and a button for the next ones. */
export const Rows = component<MoreProps>('tavrikAdministrationRows', ({ rows$, step$ }) => {
  const presses$ = ObservableValue(1)
  return () => {
    const rows = rows$.getValue()
    const limit = (step$.getValue() ?? 25) * presses$.getValue()
    return (
      <>
        {rows.slice(0, limit)}
        {rows.length > limit && (
          <Button kind="quiet" isWide onPress={() => presses$.setValue(presses$.getValue() + 1)}>
            {text('ADMINISTRATION.MORE', { count: rows.length - limit })}
          </Button>
        )}
      </>
    )
  }
})
