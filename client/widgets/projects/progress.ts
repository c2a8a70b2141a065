/** How far a project has come, as the pieces of one bar. */
import type { VirtualCategory } from '#client/personal-views'
import { isCategoryDone } from '#shared/tasks/tasks'

export interface ProgressPiece {
  /** Of the virtual stage; null for tasks without one. */
  key: string | null
  size: number
  /** How much of the project's colour it shows: all of it for what is done, none for what is not begun. */
  strength: number
}

/** In percent, of the first and of the last stage between. */
const strengthsBetween = [25, 60] as const

type Stage = Pick<VirtualCategory, 'key' | 'resourceRole'>

/** What is done comes first, then the stages before it, and what is not begun at the end. */
export function readProgress(
  stages: readonly Stage[],
  sizeOf: (key: string | null) => number | undefined,
): ProgressPiece[] {
  const begun = stages.filter(stage => !isCategoryDone(stage) && stage.resourceRole !== 'todo')
  const [first, last] = strengthsBetween
  const strengthOf = (stage: Stage | null): number => {
    if (!stage || stage.resourceRole === 'todo') return 0
    if (isCategoryDone(stage)) return 100
    const share = begun.length > 1 ? begun.indexOf(stage) / (begun.length - 1) : 1
    return Math.round(first + (last - first) * share)
  }
  return [null, ...stages]
    .map(stage => ({ key: stage?.key ?? null, size: sizeOf(stage?.key ?? null) ?? 0, strength: strengthOf(stage) }))
    .filter(({ size }) => size > 0)
    .toSorted((one, other) => other.strength - one.strength)
}
