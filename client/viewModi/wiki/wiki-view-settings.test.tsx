import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aField, aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { WikiViewSettings } from './wiki-view-settings'

test('a wiki shows the fields that somebody chose, one after the other', async () => {
  const elements = [
    aField('Textfield', 'title', { isPrimary: true, name: 'Title' }),
    aField('Textfield', 'text', { name: 'Text' }),
    aField('Number', 'price', { name: 'Price' }),
    aField('Date', 'due', { name: 'Due' }),
  ]
  const list = aList()
  const { application, show } = await openTestPage({ lists: [list], elements })
  const ViewModel = application.get('ViewModel')
  const view = new ViewModel({ uuid: 'wiki', listId: 1, name: 'Wiki', type: viewTypes.WIKI, settings: {} } as never)
  show(<WikiViewSettings view={view} list={list as never} />)
  await page.getByRole('button', { name: /Shown fields/ }).click()
  for (const name of ['Price', 'Due', 'Price']) await page.getByRole('menuitemcheckbox', { name }).click()
  const shown = view.getVisibleElements(elements).map(({ name }) => name)
  expect(shown).toEqual(['Title', 'Text', 'Price'])
})
