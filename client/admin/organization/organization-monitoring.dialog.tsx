import { uniqBy } from 'es-toolkit'
import { peek, text } from '#client/core'
import { Button, DialogContent, defineDialog, Empty, ListRow, ListSection, Loaded, load } from '#client/ui'
import type { Activity } from '#contract/activities'

/** How many are loaded at once. */
const limit = 50

/** What administrators and automations have changed in the organization. */
export const OrganizationMonitoringDialog = defineDialog<{ organizationId: number }>(
  'OrganizationMonitoringDialog',
  { isForm: false, title: () => text('ORGANIZATION_TABS.MONITORING') },
  ({ organizationId$ }, scope) => {
    const organizationId = peek(organizationId$)
    const http = scope.service('HttpService')
    const sentences = scope.service('TavrikSharedActivityFormatter')
    const formats = scope.service('FormatService')
    /** How many the server has gone through. New ones move the others on, so some come twice. */
    let passed = 0
    async function ask(skip: number): Promise<{ total: number; activities: readonly Activity[] }> {
      const page = await http.ask('GET organizations/:organizationId/activities', { organizationId, skip, limit })
      passed = skip + page.activities.length
      return page
    }
    const log = load(scope, () => ask(0))

    async function loadMore(held: readonly Activity[]): Promise<void> {
      try {
        const { total, activities } = await ask(passed)
        log.setValue({ total, activities: uniqBy([...held, ...activities], ({ uuid }) => uuid) })
      } catch (error) {
        console.error('Failed to load organization activities', error)
      }
    }
    return () => (
      <DialogContent>
        <Loaded of={log}>
          {({ total, activities }) =>
            activities.length ? (
              <>
                <ListSection>
                  {activities.map(activity => (
                    <ListRow
                      key={activity.uuid}
                      title={sentences.writeOrganizationActivity(activity)}
                      subTitle={formats.dateLocaleHumanized(activity.created_at)}
                    />
                  ))}
                </ListSection>
                {passed < total && (
                  <Button kind="quiet" isWide onPress={() => loadMore(activities)}>
                    {text('ADMINISTRATION.LOAD_MORE')}
                  </Button>
                )}
              </>
            ) : (
              <Empty
                icon="activity"
                title={text('ADMINISTRATION.NO_ACTIVITIES')}
                text={text('ADMINISTRATION.ACTIVITIES_TEXT')}
              />
            )
          }
        </Loaded>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationMonitoringDialog: typeof OrganizationMonitoringDialog
  }
}
