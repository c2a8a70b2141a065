/*
 * Tells the suite how to try the actions on recurrence rules. Every case starts from one dated
 * entry; all but the creation also make the rule beforehand and pass its id on. They share one
 * look, which puts the rules next to the entries that are not deprecated, so a change to either
 * shows.
 */
import { toValue } from '#shared/entries/rules'
import { defineCases } from './cases'
import type { Device } from './device'
import { editors, entriesOn } from './entries.cases'
import type { ActionWorld } from './world'

async function prepareEntry({ listId, field, addEntry }: ActionWorld) {
  // The same key writes the date and reads it back in the look.
  const date = `${field('dueDate').uuid}_date` as const
  const entry = await addEntry('Water the plants', toValue(date, '2131-03-05'))
  return {
    identifiers: { listId },
    payload: {
      elementId: field('dueDate').id,
      entryId: entry.id as number,
      rule: { frequency: 'daily', interval: 2, timezone: 'Europe/Berlin' },
    },
    // Each entry becomes its date and sequence in one string, and one without an occurrence ends
    // in "undefined". Deprecated entries drop out, and sorting keeps the order in which the device
    // holds them from mattering.
    look: async (device: Device) => [
      (await device.load('RECURRENCE_RULES', 'load', { listId }, undefined)).map(({ interval, exceptionDates }) => [
        interval,
        exceptionDates,
      ]),
      entriesOn(device, listId)
        .flatMap(each => (each.deprecated_at ? [] : `${each[date]} ${each.occurrence?.sequence}`))
        .sort(),
    ],
  }
}

/**
 * Takes a function because the entry's id exists only once the world is prepared. The case that
 * deprecates an occurrence passes that id on as `occurrenceId`; the others ignore it.
 */
const onRule =
  <Payload>(payloadFor: (entryId: number) => Payload) =>
  async (world: ActionWorld) => {
    const { identifiers, payload, look } = await prepareEntry(world)
    const { rule } = await world.act('CREATE_RECURRENCE_RULE', identifiers, payload)
    return { identifiers: { ...identifiers, id: rule.id }, payload: payloadFor(payload.entryId), look }
  }

const usual = { allowed: editors, offline: 'refused', canBeUndone: false } as const

export default defineCases({
  CREATE_RECURRENCE_RULE: { ...usual, offline: 'shown', prepare: prepareEntry },
  CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE: { ...usual, prepare: onRule(() => ({ sequence: 1 })) },
  CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE: { ...usual, prepare: onRule(() => ({ sequence: 3 })) },
  DEPRECATE_RECURRENCE_RULE_OCCURRENCE: { ...usual, prepare: onRule(occurrenceId => ({ occurrenceId })) },
  DEPRECATE_RECURRENCE_RULE: { ...usual, prepare: onRule(() => ({ deprecateEntries: true })) },
})
