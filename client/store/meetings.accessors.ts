/*
 * Offers commands for meetings, and a list that can be loaded and watched through the same loader.
 */
import type { Meeting } from '#contract/meetings'
import type { Blocks } from './building-blocks'

function makeMeetingAccessors({ makeCommands, makeLoader, makeSubscribe }: Blocks) {
  const load = makeLoader('load', 'MEETINGS', {})
  return {
    ...makeCommands('joinMeeting', 'joinOrCreateMeeting', 'destroyMeeting'),
    meetings: () => ({
      load,
      subscribe: makeSubscribe<readonly Meeting[]>({
        resource: 'MEETINGS',
        identifiers: {},
        // When a reload is needed the list is loaded again; otherwise the changed records are
        // passed on, or an empty list.
        transform: ({ changes }) => (changes.reloadNeeded ? load() : ((changes.changed ?? []) as Meeting[])),
      }),
    }),
  }
}
export default makeMeetingAccessors

declare module '#client/store' {
  interface AccessorAreas {
    meetings: ReturnType<typeof makeMeetingAccessors>
  }
}
