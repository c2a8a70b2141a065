import { device, ignoreCancel, text } from '#client/core'
import { DialogHeader, defineDialog, Loaded, load, OptionList } from '#client/ui'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { PlaceholderGroup, PlaceholderOption } from './placeholder'

interface SelectExpressionPlaceholderInput {
  getPlaceholderGroups: () => Promise<readonly PlaceholderGroup[]>
  /** Instead of "Choose data". */
  title?: string
}
interface Option extends PlaceholderOption {
  group: number
  key: string
}

/** The list of data, from which a chip is chosen. Whoever opens it says what there is. */
export const SelectExpressionPlaceholderDialog = defineDialog<SelectExpressionPlaceholderInput, ExpressionNode>(
  'SelectExpressionPlaceholderDialog',
  { mode: 'dropdown', size: 'small', isForm: false, showDropdownArrow: false, maxWidthInDropdownMode: 320 },
  ({ getPlaceholderGroups, title$ }, scope, $dialog) => {
    const groups = load(scope, async () =>
      (await getPlaceholderGroups()).filter(({ placeholders }) => placeholders.length > 0),
    )
    async function choose({ expression, openDialog }: PlaceholderOption): Promise<void> {
      const chosen = openDialog ? await openDialog().open().catch(ignoreCancel) : expression
      if (chosen) await $dialog.finish(chosen)
    }
    const titleOf = () => title$.getValue() ?? text('AUTOMATION_CHOOSE_DATA')
    return () => (
      <>
        {(device.isPhone || $dialog.mode !== 'dropdown') && <DialogHeader title={titleOf()} />}
        <Loaded of={groups}>
          {present => {
            const options = present.flatMap(({ placeholders }, group): Option[] =>
              placeholders.map((option, index) => ({ ...option, group, key: `${group} ${index}` })),
            )
            return (
              <OptionList
                choices={{
                  options,
                  key: 'key',
                  displayKey: 'title',
                  groupBy: 'group',
                  getTitleForGroup: group => present[Number(group)]?.title,
                  getHintForGroup: group => present[Number(group)]?.description,
                  getIconClassNamesForOption: ({ icon }) => icon,
                  getSubTitleForOption: ({ subtitle }) => subtitle,
                  isOptionDisabled: ({ expression, openDialog }) => !expression && !openDialog,
                  doesOptionLeadOn: ({ openDialog }) => Boolean(openDialog),
                }}
                options={options}
                label={titleOf()}
                hasSearch
                emptyText={text('EXPRESSIONS.NO_DATA')}
                isSelected={() => false}
                onPress={option => option && void choose(option)}
                onCreate={() => {}}
              />
            )
          }}
        </Loaded>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectExpressionPlaceholderDialog: typeof SelectExpressionPlaceholderDialog
  }
}
