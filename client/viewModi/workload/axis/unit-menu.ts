import { text } from '#client/core'
import type { MenuItems } from '#client/ui'
import type { TimeAxis } from './time-axis'
import { type TimeUnit, timeUnits } from './time-units'

export const nameOfUnit = (unit: TimeUnit) => text(`WORKLOAD.${unit.toUpperCase() as Uppercase<TimeUnit>}`)

/** The choice of the scale, which its view keeps. */
export const unitItems = ({ unit$, setUnit }: TimeAxis, save: (settings: { unit: TimeUnit }) => void): MenuItems =>
  timeUnits.map(unit => ({
    title: nameOfUnit(unit),
    isSelected: unit === unit$.getValue(),
    onPress: () => {
      setUnit(unit)
      save({ unit })
    },
  }))
