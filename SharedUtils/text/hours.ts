import { memoize } from 'es-toolkit'
import { elementResourceRoles } from '../constants/data-model/resources'

const hours =
  /(?<!\p{L})(?:hours|hrs|std|heures|horas|ore|часы|часов)(?!\p{L})|\(h\)|stunden|時間|工時|小時|時數|시간/iu
/** Alone they also head the times of a timetable. */
const clocks = /^(?:heures|horas|ore|часы|時間|小時|시간)$/iu

/** "Hours", "Arbeitsstunden": how much time something takes. */
export const isNameOfHours = memoize((name: string): boolean => hours.test(name))

/** The effort of tasks counts hours, whatever its field is called. */
export const holdsHours = (element: { name?: string | undefined; resourceRole?: string | null | undefined }): boolean =>
  element.resourceRole === elementResourceRoles.WORKLOAD || isNameOfHours(element.name ?? '')

/** Spreadsheets write six and a half hours as 6:30, which nobody could add up. Undefined: it says something else. */
export function readHours(text: string): number | undefined {
  const [, whole, minutes] = /^(\d{1,4}):([0-5]\d)(?::00)?$/.exec(text.trim()) ?? []
  return minutes === undefined ? undefined : Number((Number(whole) + Number(minutes) / 60).toFixed(4))
}

/** Whether a column that no field stands for yet holds amounts of time, and no times of day. */
export const areHours = (name: string, cells: readonly string[]): boolean =>
  isNameOfHours(name) &&
  !clocks.test(name.trim()) &&
  cells.some(cell => cell.trim()) &&
  cells.every(cell => !cell.trim() || readHours(cell) !== undefined)
