/** What a feed offers and shows: the user chooses a filter for each kind, and their organization may hide changes and times. */
import { type Observable, peek, type Scope } from '#client/core'
import type { Workspace } from '#contract/lists'
import type { ActivityFilter, ActivityMode } from '#shared/constants/data-model/activities'

export function followFeedSettings(
  scope: Scope,
  mode: ActivityMode,
  /** Absent for the feed of the user, which follows their own organization. */
  workspace$?: Observable<Workspace | null | undefined>,
) {
  const service = scope.service('TavrikActivityService')
  const { organizationsById$, organizationOfCurrentUser$ } = scope.service('TavrikOrganizationService')
  const organization$ = scope.ComputedObservableValue(() =>
    workspace$
      ? organizationsById$.getValue()[workspace$.getValue()?.organizationId ?? 0]
      : organizationOfCurrentUser$.getValue(),
  )
  const offered$ = scope.DistinctObservableValue(() => service.getFilters(mode, organization$.getValue()))
  return {
    filters$: scope.ComputedObservableValue(() => offered$.getValue().filters),
    filter$: scope.ComputedObservableValue(() => offered$.getValue().filter),
    hidesTimes$: scope.ComputedObservableValue(() =>
      service.isActivityTimestampHiddenForOrganization({ organization: organization$.getValue() }),
    ),
    select: (filter: ActivityFilter) => {
      if (filter !== peek(offered$).filter) void service.updateActivityFilterSettings({ mode, filter })
    },
  }
}
