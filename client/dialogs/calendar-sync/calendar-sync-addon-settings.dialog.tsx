import { joinNames, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection, Loaded, load, Notice } from '#client/ui'
import type { List } from '#contract/lists'
import { listAddons } from '#shared/formats/addons'
import { followList } from '../addons/follow-list'
import { RemoveAddonRow } from '../addons/remove-row'
import { calendarSyncOf, getCalendarSyncData } from './calendar-sync-service'

/** What a list is kept in step with, and the end of that. */
export const CalendarSyncAddonSettingsDialog = defineDialog<{ list: List }, unknown>(
  'CalendarSyncAddonSettingsDialog',
  { size: 'medium', isForm: false },
  (props, scope) => {
    const list$ = followList(scope, props.list$)
    const listId = peek(list$).id
    const elements = load(scope, () => scope.service('TavrikStore').elements({ listId }).load())

    return () => {
      const list = list$.getValue()
      const problem = calendarSyncOf(list)?.problem
      return (
        <>
          <DialogHeader title={text('LIST_ADD_ONS.CALENDAR_SYNC.NAME')} />
          <DialogContent>
            {problem && (
              <Notice kind="warning">
                {text(
                  problem === 'token'
                    ? 'LIST_ADD_ONS.CALENDAR_SYNC.PROBLEM.TOKEN'
                    : 'LIST_ADD_ONS.CALENDAR_SYNC.PROBLEM.CALENDAR',
                )}
              </Notice>
            )}
            <Loaded of={elements}>
              {all => {
                const data = getCalendarSyncData(list, all)
                const names = [data?.titleElement, data?.dateElement, data?.descriptionElement].flatMap(
                  element => element?.name ?? [],
                )
                return (
                  data && (
                    <ListSection footer={text('LIST_ADD_ONS.CALENDAR_SYNC.BOTH_WAYS')}>
                      <ListRow
                        superTitle={text('LIST_ADD_ONS.CALENDAR_SYNC.SYNCHRONIZED_CALENDAR')}
                        title={data.calendar.name}
                        icon="calendar"
                        href={data.calendar.link}
                      />
                      <ListRow superTitle={data.provider?.name} title={data.profile.name} icon="user" />
                      <ListRow
                        superTitle={text('LIST_ADD_ONS.CALENDAR_SYNC.ELEMENTS')}
                        title={joinNames(names)}
                        icon="list-details"
                      />
                    </ListSection>
                  )
                )
              }}
            </Loaded>
            <RemoveAddonRow list$={list$} id={listAddons.CALENDAR_SYNC.id} />
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSyncAddonSettingsDialog: typeof CalendarSyncAddonSettingsDialog
  }
}
