/*
 * Builds the accessor area that passes on the single command `findDependents` as makeCommands
 * returns it.
 */
import type { Blocks } from './building-blocks'

const makeDependentAccessors = ({ makeCommands }: Blocks) => makeCommands('findDependents')
export default makeDependentAccessors

declare module '#client/store' {
  interface AccessorAreas {
    dependents: ReturnType<typeof makeDependentAccessors>
  }
}
