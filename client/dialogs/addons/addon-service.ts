/**
 * `TavrikAddonService`: what can be switched on for a list. Each add-on has a dialog, found by its name; one without a
 * dialog in this build is not offered. Holds no state: ask again after the list has changed.
 */
import { type Injector, type TextKey, text } from '#client/core'
import type { Flags } from '#client/shell'
import { type Dialog, type DialogOptions, findDialog, hasDialog, type IconName, iconOf } from '#client/ui'
import type { List } from '#contract/lists'
import type { PlatformServices } from '#contract/page-settings'
import { listAddons } from '#shared/formats/addons'

type AddonRow = (typeof listAddons)[keyof typeof listAddons]
type AddonDialog =
  | 'TavrikThemesAddonDialog'
  | 'CalendarSyncAddonSettingsDialog'
  | 'CalendarSyncSelectProviderDialog'
  | 'TavrikICalLinkAddonDialog'
  | 'ColorfulEntriesAddonDialog'
  | 'EmailsAddonSettingsDialog'

export interface ListAddon {
  id: AddonRow['id']
  name: string
  description: string
  icon: IconName | undefined
  enabled: boolean
}

interface Kind {
  row: AddonRow
  flag: keyof Flags & `supportsListAddon.${string}`
  dialogFor(isEnabled: boolean): AddonDialog
  /** Without it the server can't do its part. What is on already can still be looked at, and switched off. */
  isServed?(services: PlatformServices): boolean
}

/** In the order in which they are offered. */
const kinds: readonly Kind[] = [
  { row: listAddons.THEMES, flag: 'supportsListAddon.themes', dialogFor: () => 'TavrikThemesAddonDialog' },
  {
    row: listAddons.CALENDAR_SYNC,
    flag: 'supportsListAddon.calendarSync',
    dialogFor: isEnabled => (isEnabled ? 'CalendarSyncAddonSettingsDialog' : 'CalendarSyncSelectProviderDialog'),
    isServed: ({ calendars }) => Boolean(calendars?.length),
  },
  { row: listAddons.ICAL_LINK, flag: 'supportsListAddon.iCalLink', dialogFor: () => 'TavrikICalLinkAddonDialog' },
  {
    row: listAddons.COLORFUL_ENTRIES,
    flag: 'supportsListAddon.colorfulEntries',
    dialogFor: () => 'ColorfulEntriesAddonDialog',
  },
  {
    row: listAddons.EMAILS,
    flag: 'supportsListAddon.emailToList',
    dialogFor: () => 'EmailsAddonSettingsDialog',
    isServed: ({ incomingMail }) => Boolean(incomingMail),
  },
]

/** The others are on while their settings are set. */
const isEnabled = (list: List, row: AddonRow): boolean =>
  'key' in row ? Boolean(list.settings?.[row.key]) : typeof list.backgroundId === 'number'

export type AddonService = ReturnType<typeof makeAddonService>
declare module '#client/core' {
  interface Services {
    TavrikAddonService: AddonService
  }
}

export function makeAddonService(injector: Injector) {
  const config = injector.get('appConfig')
  const store = injector.get('TavrikStore')
  const { services } = injector.get('globals')
  const getKind = (id: ListAddon['id']): Kind => {
    const kind = kinds.find(({ row }) => row.id === id)
    if (!kind) throw new Error('List add-on not supported')
    return kind
  }
  const toAddon = (list: List, { row }: Kind): ListAddon => ({
    id: row.id,
    name: text(row.name as TextKey),
    description: text(row.description as TextKey),
    icon: iconOf(row.iconClassNames),
    enabled: isEnabled(list, row),
  })

  return {
    getListAddon: (list: List, id: ListAddon['id']): ListAddon => toAddon(list, getKind(id)),
    getListAddons: (list: List): ListAddon[] =>
      kinds
        .filter(({ flag, row, dialogFor, isServed }) => {
          const isOn = isEnabled(list, row)
          return config.get(flag) && hasDialog(dialogFor(isOn)) && (isOn || (isServed?.(services) ?? true))
        })
        .map(kind => toAddon(list, kind)),

    getSettingsDialogForListAddon(
      list: List,
      { id, enabled }: Pick<ListAddon, 'id' | 'enabled'>,
      how?: DialogOptions,
    ): Dialog<unknown> | undefined {
      return findDialog(injector, getKind(id).dialogFor(enabled) as 'TavrikThemesAddonDialog')?.({ list }, how)
    },

    /** Only its own key is sent: whatever else was set meanwhile stays. */
    async disableListAddon(list: List, { id }: Pick<ListAddon, 'id'>): Promise<unknown> {
      const { row } = getKind(id)
      // What a calendar is connected with, the server alone knows.
      if (row === listAddons.CALENDAR_SYNC)
        return injector.get('HttpService').ask('DELETE lists/:listAllId/connections/calendar', { listAllId: list.id })
      const accessor = store.list({ id: list.id })
      return store.dispatch(
        'key' in row
          ? accessor.update({ settings: { [row.key]: null } })
          : accessor.updateBackground({ backgroundId: null }),
      )
    },

    /** The one that keeps the list and a calendar outside alike. */
    getEnabledSynchronizationAddonForList(list: List | null | undefined): ListAddon | undefined {
      return list && isEnabled(list, listAddons.CALENDAR_SYNC)
        ? toAddon(list, getKind(listAddons.CALENDAR_SYNC.id))
        : undefined
    },
  }
}
