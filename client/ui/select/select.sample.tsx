/*
 * Shows both ways of choosing, one option or several, as buttons that open the dialogs of
 * `select-dialogs`. Each button keeps its last answer as text, the chosen names joined by commas,
 * and hands that text to the function that opens its dialog. The dialogs beside a control look the
 * names up again among their options and so start from the last choice. Those in front of the page
 * leave the text aside and start without one.
 */
import type { VNode } from 'preact'
import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import type { Dialog, DialogOptions } from '../dialog/dialog'
import type { DialogService } from '../dialog/dialog-service'
import { DialogToggle } from '../dialog/toggle'
import { multiSelectDialog, selectDialog } from './select-dialogs'

export const title = 'Choosing from options'

interface ChooseProps {
  chosen: string
  opens: (dialogs: DialogService, chosen: string) => Dialog<unknown>
}
const Choose = component<ChooseProps>('sampleSelect', ({ opens, chosen$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  // Takes `chosen` as its start; from then on `onResult` is what writes it.
  const shown$ = ObservableValue(chosen$.getValue())
  // One option, a list or null all become a flat list: `[null].flat()` stays `[null]` and reads
  // “None”, while `[[a, b]].flat()` gives a and b. No field is called “None”, so the sort dialog
  // then opens without an initial option.
  const namesOf = (result: unknown) => [result as { name: string } | null].flat().map(option => option?.name ?? 'None')
  return (): VNode => (
    <DialogToggle
      opens={() => opens(dialogs, shown$.getValue())}
      onResult={result => shown$.setValue(namesOf(result).join(', '))}
    >
      <Button>{shown$.getValue()}</Button>
    </DialogToggle>
  )
})

const views = [
  { name: 'Table', icon: 'ti ti-mode-table' },
  { name: 'Board', icon: 'ti ti-mode-kanban' },
  { name: 'Calendar', icon: 'ti ti-mode-calendar-number' },
  { name: 'Timeline', icon: 'ti ti-mode-gantt' },
  { name: 'Mind map', icon: 'ti ti-mode-mindmap' },
]
/**
 * Ids run from 0 to 9, so the first eight, “Name” to “Brief”, are “Own fields”, and “Created” and
 * “Changed” make up the second group.
 */
const fields = ['Name', 'Stage', 'Owner', 'Due date', 'Budget', 'Type', 'Waits for', 'Brief', 'Created', 'Changed'].map(
  (name, id) => ({
    id,
    name,
    kind: id < 8 ? 'Own fields' : 'Kept by Tavrik',
  }),
)
const resources = [
  { name: 'Kestrel Coffee', depth: 0 },
  { name: 'Rebrand', depth: 1 },
  { name: 'Harbour Street café', depth: 1 },
  { name: 'Norrland Museum', depth: 0 },
  { name: 'Wayfinding', depth: 1 },
]
const beside: DialogOptions = { mode: 'dropdown' }
/**
 * Without `as const` both values would widen to `string`, which doesn't fit `keyof T & string`.
 */
const named = { key: 'name', displayKey: 'name' } as const

export const states = {
  'Beside a control': () => (
    <div class="ui-line">
      <Choose
        chosen="Table"
        opens={(dialogs, chosen) =>
          selectDialog(
            dialogs,
            {
              ...named,
              title: 'First view',
              options: views,
              getIconClassNamesForOption: ({ icon }) => icon,
              initialOption: views.find(({ name }) => name === chosen),
            },
            beside,
          )
        }
      />
      <Choose
        chosen="Due date"
        opens={(dialogs, chosen) =>
          selectDialog(
            dialogs,
            {
              ...named,
              title: 'Sort by',
              options: fields,
              nullable: true,
              groupBy: 'kind',
              getTitleForGroup: kind => kind,
              isOptionDisabled: ({ name }) => name === 'Brief',
              initialOption: fields.find(({ name }) => name === chosen),
              // The id lies beyond the 0 to 9 of `fields`, so it can't be taken for one of them.
              createOption: async () => ({ id: 99, name: 'New field', kind: 'Own fields' }),
              createButtonText: 'New field',
            },
            beside,
          )
        }
      />
      <Choose
        chosen="Rebrand"
        opens={(dialogs, chosen) =>
          multiSelectDialog(
            dialogs,
            {
              ...named,
              title: 'Share',
              options: resources,
              // Depth 0 gives no inset and depth 1 gives 20, which puts “Wayfinding” below
              // “Norrland Museum”.
              getInsetForOption: ({ depth }) => depth * 20,
              initialOptions: resources.filter(({ name }) => chosen.split(', ').includes(name)),
              // Depends on the present selection: “Wayfinding” counts as soon as “Norrland Museum”
              // is among the selected options, without being chosen itself.
              isOptionSelectedImplicitly: ({ option, selectedOptions }) =>
                option.name === 'Wayfinding' && selectedOptions.some(({ name }) => name === 'Norrland Museum'),
            },
            beside,
          )
        }
      />
    </div>
  ),
  'In front of the page': () => (
    <div class="ui-line">
      <Choose
        chosen="Owner"
        opens={dialogs => selectDialog(dialogs, { ...named, title: 'Field of the template', options: fields })}
      />
      <Choose
        chosen="None"
        opens={dialogs =>
          multiSelectDialog(dialogs, {
            ...named,
            title: 'Fields on a card',
            options: fields,
            allowEmptySelection: true,
          })
        }
      />
    </div>
  ),
}
