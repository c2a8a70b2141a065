import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { ElementData } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { findNotation } from '#shared/exchange/find-notation'
import { readForField } from '#shared/exchange/read-for-field'
import { writers } from '#shared/exchange/written.cases'
import { currencies } from '#shared/formats/currencies'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import type { CellProps } from '../field-view'
import { getCopiedText } from '../value-text'
import { numberLine } from './number-value'

test.each([
  ['german', 0],
  ['american', 1],
] as const)('amounts in every currency come back as a %s writer has copied or opened them', (writer, decimalFormat) => {
  const notation = { ...writers[writer], isSeen: true }
  const context = { settings: getUserSettingsWithDefaults({ decimalFormat }), timezone: null } as CellProps['context']
  for (const code of Object.keys(currencies))
    for (const number of [43.225, -1250.5, 1500]) {
      const elementData = { format: { name: 'currency' }, currencyFormat: { code } } as ElementData
      const element = aField('Number', 'f', { elementData })
      const cell = { entry: anEntry('a', { f_number: number }), element, context }
      const copied = getCopiedText(cell)
      const paste = (field = element) =>
        readForField([copied], { element: field, notation: findNotation([[copied]], notation) }).values[0]?.number
      const typed = numberLine.read(numberLine.write(cell), { ...cell, entry: anEntry('b') })
      expect([copied, paste(), paste(aField('Number', 'g')), typed]).toEqual([
        copied,
        number,
        number,
        { f_number: number },
      ])
    }
})
