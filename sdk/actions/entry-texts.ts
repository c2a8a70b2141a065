/** Why a change of entries failed, in words that name what it was about. */
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ChangedEntry } from '#contract/store'
import { getTranslateValues } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { getDateDisplayString } from '#shared/dates/display'
import { type ErrorRecord, TavrikErrorCodes } from '#shared/errors/errors'
import { textEllipsis } from '#shared/formats/entries'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { shorten } from '#shared/text/shorten'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'
import type { Collaborators, Data, ErrorMessage } from '../interfaces'

/** What has no name stands there as three dots. */
const shortName = (name: string | null | undefined) => shorten(name) || textEllipsis

interface OfEntry {
  listId: number
  uuid: string
}

/**
 * The returned functions only build a translation key and its values. They look names up in the
 * data when called, so a message shows what is held at that moment.
 */
export function makeEntryTexts({ settings }: Pick<Collaborators, 'settings'>) {
  // The three dots stand for the list unless getTranslateValues brings a `list` of its own, which
  // is spread later and wins. A list that isn't held is passed on as null.
  const nameList = (data: Data, id: number) => ({
    list: textEllipsis,
    ...getTranslateValues({ appType: settings.appType as AppType, list: data.get('LIST', { id }) ?? null }),
  })
  const nameEntry = (data: Data, identifiers: OfEntry) => data.get('LIST_ENTRY', identifiers)?.displayString

  /** With the entry's name where that is known. */
  const named =
    (key: 'DEPRECATE_ENTRY_FAILED' | 'DELETE_ENTRY_FAILED' | 'RESTORE_ENTRY_FAILED' | 'REORDER_ENTRIES_FAILED') =>
    (data: Data, { identifiers, about }: { identifiers: OfEntry; about?: ChangedEntry | undefined }): ErrorMessage => {
      // `about` serves when the entry is not held or has no display string. An empty string is
      // kept, since ?? passes over null and undefined only, and so leads to the _GENERIC text.
      const displayString = nameEntry(data, identifiers) ?? about?.title
      return {
        translateId: `STORE.ERROR_MESSAGES.${key}${displayString ? '' : '_GENERIC'}`,
        translateValues: { ...nameList(data, identifiers.listId), displayString: shortName(displayString) },
      }
    }

  return {
    named,
    creating(data: Data, listId: number, { code }: ErrorRecord, entry: Partial<ListEntry> = {}): ErrorMessage {
      // Without held fields there is no title to find, and only the entry's own display string can
      // name it.
      const title = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(({ isPrimary }) => isPrimary)
      // A name of mere spaces is empty after trim, so || moves on to the text typed into the
      // primary field, under the key `<uuid>_text`.
      const displayString = entry.displayString?.trim() || (title && entry[`${title.uuid}_text`]?.trim())
      return {
        translateId: `STORE.ERROR_MESSAGES.${code === TavrikErrorCodes.RESOURCE_ALREADY_EXISTS.code ? 'CREATE_ENTRY_EXISTS' : 'CREATE_ENTRY_FAILED'}`,
        translateValues: { ...nameList(data, listId), displayString: shortName(displayString) },
      }
    },
    updating(
      data: Data,
      { identifiers, payload, about }: { identifiers: OfEntry; payload: EntryValues; about?: ChangedEntry | undefined },
    ): ErrorMessage {
      // Takes the first filled value whose key has exactly two parts, as `<uuid>_text` has.
      // `updated_at` has two as well and is therefore left out by name. Zero, false and empty
      // strings are passed over.
      const value = Object.entries(payload).find(
        ([name, value]) => name.split('_').length === 2 && name !== 'updated_at' && value,
      )?.[1]
      // When the value found is an array or object, no later one is tried: the message goes
      // without a value.
      const isShown = typeof value === 'string' || typeof value === 'number'
      return {
        translateId: `STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED${isShown ? '_WITH_VALUE' : ''}`,
        translateValues: {
          displayString: shortName(nameEntry(data, identifiers) ?? about?.title),
          // The sentence goes on behind it.
          ...(isShown && { value: shortName(writeValue(data, value).replace(/[.。]$/, '')) }),
        },
      }
    },
  }
}

/**
 * `2024-03-05` matches with an empty group, `2024-03-05T10:00` captures `T10:00`, which sets
 * hasTime below. The anchors keep out `2024-03-05 lunch`.
 */
const datePattern = /^\d{4}-\d\d-\d\d(T.+)?$/

/** Dates as their reader writes them. */
function writeValue(data: Data, value: string | number): string {
  const date = datePattern.exec(String(value))
  if (!date) return isMarkup(String(value)) ? withoutMarkup(String(value)) : String(value)
  const user = data.get('CURRENT_USER', {})
  const userSettings = getUserSettingsWithDefaults(user?.settings)
  return (
    getDateDisplayString({ startDate: value, hasTime: Boolean(date[1]), timezone: user?.timezone, userSettings }) ??
    String(value)
  )
}
