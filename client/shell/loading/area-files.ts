/** Everything that comes after home, in one file of the build. What is large or rarely used is a `….lazy.ts` instead. */
import '../page/print.css'
import type { Module } from '#client/core'
import type { MakeAccessors } from '#client/store'

export { addAreaIcons } from '#client/ui'
export { answersOfAreas } from '../configuration/hooks/of-areas'

export const modules = Object.values(
  import.meta.glob<Module>('/client/**/*.module.ts', { eager: true, import: 'default' }),
)
export const accessors = Object.values(
  import.meta.glob<MakeAccessors>('/client/store/of-areas/*.accessors.ts', { eager: true, import: 'default' }),
)
