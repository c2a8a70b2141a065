import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import { partialResult } from '#client/ui'
import { openTestPage } from '../../testing'
import { openArrangement } from './arrangement'
import { WidgetGrid } from './widget-grid'
import type { Dashboard, WidgetRecord } from './widgets'

test('whoever moves or resizes a widget by keys hears where it is and how large', async () => {
  const { scope, show } = await openTestPage()
  const note: WidgetRecord = {
    uuid: 'note',
    type: 'stickyNote',
    title: 'Tea',
    settings: { text: '' },
    offsetColumns: 0,
    offsetTop: 0,
    columns: 4,
    height: 180,
  }
  const stored$ = ObservableValue<readonly WidgetRecord[]>([note])
  const arrangement = openArrangement(scope, {
    stored$,
    alwaysCompact$: ObservableValue(false),
    save: widgets => stored$.setValue(widgets),
  })
  const dashboard = {
    scope: 'userView',
    lists$: ObservableValue([]),
    fields$: ObservableValue(partialResult({})),
    virtualElements$: ObservableValue([]),
    workspaceId$: ObservableValue(null),
    canEdit$: ObservableValue(true),
    defaultSourceFilter$: ObservableValue(null),
  } as unknown as Dashboard
  const page = show(
    <div style={{ width: '960px' }}>
      <WidgetGrid arrangement={arrangement} dashboard={dashboard} isFixed={false} />
    </div>,
  )
  const said = () => document.querySelector('.tavrik-ui-announcements')?.textContent
  const lift = async (name: string) => {
    const handle = () => page.querySelector<HTMLElement>(`[aria-label="${name}"]`)
    await expect.poll(handle).not.toBeNull()
    handle()?.focus()
    await userEvent.keyboard(' ')
  }

  await lift('Move Tea')
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.poll(said).toBe('Row 1, column 3')
  await userEvent.keyboard(' ')
  await expect.poll(() => peek(stored$)[0]?.offsetColumns).toBe(2)

  await lift('Resize Tea')
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(said).toBe('7 rows, 4 columns')
  await userEvent.keyboard('{Escape}')
})
