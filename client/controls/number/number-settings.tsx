import { carryOut, component, nameInSentence, peek, text } from '#client/core'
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

function currencyOfRegion(): string {
  const { region } = new Intl.Locale(navigator.language)
  const [own] = sortCurrencies(region)
  return region && own?.code.startsWith(region) ? own.code : usualCurrency
}

/** How numbers are written, and the number that new entries begin with. Also for what a formula works out. */
export const NumberElementSettings = component<FieldSettingsProps>('tavrikNumberElementSettings', (props, scope) => {
  const { list$, element$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const collection = scope.service('CollectionService')
  const findOthers = () => (collection.getList()?.id === peek(element$).listId ? (collection.getElements() ?? []) : [])
  async function loadLinked(): Promise<readonly ListElement[]> {
    const linked = new Set(findOthers().map(({ elementData }) => elementData?.childListUUID))
    const lists = peek(scope.service('WorkspacesAndListsLiveCache').allLists$).filter(({ uuid }) => linked.has(uuid))
    const store = scope.service('TavrikStore')
    return (await Promise.all(lists.map(({ id }) => store.elements({ listId: id }).load()))).flat()
  }
  const setCurrency = (code: string) => changeSettings(element$, 'elementData', { currencyFormat: { code } })
  /**
   * That of other fields in the list, else that of linked lists, from which formulas take their amounts, else that of the
   * region: £267 must not become € 267.
   */
  async function proposeCurrency(): Promise<void> {
    const own = findOthers().map(codeOf).find(Boolean)
    const proposed = own ?? currencyOfRegion()
    setCurrency(proposed)
    if (own) return
    const linked = (await loadLinked().catch(() => [])).map(codeOf).find(Boolean)
    if (linked && codeOf(peek(element$)) === proposed) setCurrency(linked)
  }
  function setFormat(name: NumberFormatName): void {
    changeSettings(element$, 'elementData', { format: { name }, currencyFormat: null })
    if (name === 'currency') carryOut(proposeCurrency())
  }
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
