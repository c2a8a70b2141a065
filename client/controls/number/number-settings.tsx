import { component, nameInSentence, peek, text } from '#client/core'
import { Field, NumberInput, Select, selectDialog } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { type Currency, currencies, sortCurrencies } from '#shared/formats/currencies'
import { type NumberFormatName, numberFormats } from '#shared/formats/numbers'
import type { FieldSettingsProps } from '../field-view'
import { Choice } from '../settings/choice'
import { FieldPair } from '../settings/field-pair'
import { changeSettings } from '../settings/working-copy'

const allCurrencies: readonly Currency[] = Object.values(currencies)
const findCurrency = (code: string | undefined) => allCurrencies.find(each => each.code === code)
const usualCurrency = 'EUR'
const codeOf = ({ elementData }: Pick<ListElement, 'elementData'>) =>
  (elementData?.currencyFormat as { code?: string } | null)?.code

/** That of other fields in the list, else that of the region: £267 must not become € 267. */
function proposeCurrency(others: readonly ListElement[]): string {
  const { region } = new Intl.Locale(navigator.language)
  const [own] = sortCurrencies(region)
  return others.map(codeOf).find(Boolean) ?? (region && own?.code.startsWith(region) ? own.code : usualCurrency)
}

/** How numbers are written, and the number that new entries begin with. Also for what a formula works out. */
export const NumberElementSettings = component<FieldSettingsProps>('tavrikNumberElementSettings', (props, scope) => {
  const { list$, element$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const collection = scope.service('CollectionService')
  const findOthers = () => (collection.getList()?.id === peek(element$).listId ? (collection.getElements() ?? []) : [])
  const setFormat = (name: NumberFormatName) =>
    changeSettings(element$, 'elementData', {
      format: { name },
      currencyFormat: name === 'currency' ? { code: proposeCurrency(findOthers()) } : null,
    })
  return () => {
    const { elementData, businessData } = element$.getValue()
    const isDisabled = props.isReadOnly$.getValue()
    const held = (elementData?.format as { name?: string } | null)?.name
    const format = numberFormats.find(({ name }) => name === held)?.name ?? 'decimal'
    const currency = findCurrency(codeOf({ elementData })) ?? findCurrency(usualCurrency)
    const number = businessData?.number
    return (
      <FieldPair>
        <Field label={text('CONTROLS.NUMBER.ELEMENT_SETTINGS_FORMAT')}>
          <Select
            value={format}
            options={numberFormats.map(({ name, translateId }) => ({ value: name, title: text(translateId) }))}
            isDisabled={isDisabled}
            onChange={setFormat}
          />
        </Field>
        {format === 'currency' && (
          <Field label={text('NUMBER_FORMATS.CURRENCY')}>
            <Choice
              isDisabled={isDisabled}
              opens={() =>
                selectDialog(
                  dialogs,
                  {
                    titleTranslateId: 'NUMBER_FORMATS.CURRENCY',
                    options: sortCurrencies(new Intl.Locale(navigator.language).region),
                    initialOption: currency,
                    key: 'code',
                    getTitleForOption: each => `${each.symbol} · ${each.name}`,
                    getAlsoFoundBy: ({ symbol, code }) => `${symbol} ${code}`,
                  },
                  { mode: 'dropdown' },
                )
              }
              onResult={each => changeSettings(element$, 'elementData', { currencyFormat: { code: each.code } })}
            >
              {currency?.symbol}
            </Choice>
          </Field>
        )}
        {props.occasion$.getValue() !== 'converting' && (
          <Field label={text('ELEMENT_SETTINGS.DEFAULT_VALUE', { entryName: nameInSentence(list$.getValue(), 2) })}>
            <NumberInput
              value={typeof number === 'number' ? number : null}
              isDisabled={isDisabled}
              onChange={typed => changeSettings(element$, 'businessData', { number: typed })}
            />
          </Field>
        )}
      </FieldPair>
    )
  }
})
