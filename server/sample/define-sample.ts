/**
 * An area shows what it can do in the sample workspaces by a file of its own, `<area>.sample.ts`:
 *
 *     export default defineSample(({ lists, act, translate }) => {
 *       act('CREATE_LIST_VIEW', { listId: lists.rebrand.listId }, { name: translate('SAMPLES.BY_PHASE'), … })
 *     })
 *
 * It acts as the user for whom the sample is made, in the same transaction as everything else in it. What others do there
 * it returns as changes.
 */
import type { User } from '#contract/users'
import type { ResourceChange } from '../action'
import type { AnyCall } from '../routes'
import type { Colleague } from './content'
import type { SampleList, SampleListContext } from './lists'

export interface SampleContext extends SampleListContext {
  call: AnyCall
  user: User
  now: string
  /** By their ids. */
  people: Readonly<Record<Colleague, number>>
  /** The day so many days from today, as YYYY-MM-DD. */
  day(days: number): string
}

export interface SampleWorkspaces extends SampleContext {
  /** By their ids. */
  workspaces: Readonly<Record<'client' | 'studio', number>>
  lists: Readonly<Record<'rebrand' | 'cafe' | 'suppliers', SampleList>>
}

export const defineSample = (add: (sample: SampleWorkspaces) => ResourceChange[] | undefined) => add
