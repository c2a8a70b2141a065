import { expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { makeEntryHtml } from './entry-html'
import { fillFrame } from './fill-frame'

const { TYPE, CREATED_IN, FILTER } = activityTypes

test('an entry is printed with its fields, subentries and checklists, and nothing in it comes alive', async () => {
  const evil = '"><img src=x onerror=alert(1)>'
  const category = { id: 7, uuid: 'red', name: evil, colorHex: 'red;background:url(//x)' }
  const elements = [
    { ...aField('Textfield', 'title', { isPrimary: true }), id: 1 },
    { ...aField('Textfield', 'notes', { name: evil }), id: 2 },
    { ...aField('Link', 'link'), id: 3 },
    { ...aField('Link', 'other'), id: 4 },
    { ...aField('Categories', 'kind', { elementData: { predefinedCategories: [category] } as never }), id: 5 },
    { ...aField('Checkbox', 'done'), id: 6 },
    { ...aField('Subentries', 'tree'), id: 8 },
    { ...aField('Dependencies', 'waits'), id: 9 },
  ]
  const logo = anEntry('Logo', {
    displayString: evil,
    notes_text: `<p onclick="alert(1)">Two <b>birds</b><script>alert(1)</script></p>`,
    notes_textType: 'html',
    link_link: 'javascript:alert(1)',
    other_link: 'https://example.org/?a="b"',
    kind_categories: [7],
    tree_path: '00000001',
    checklists: [{ uuid: 'c', name: 'Sizes', items: [{ text: '<i>small', checked: true }] }],
  } as never)
  const entries = [
    logo,
    anEntry('Bird', { displayString: 'Bird', tree_path: '00000001.00000001', tree_parents: ['Logo'] } as never),
    anEntry('Site', { displayString: 'Site', waits_references: ['Logo'] } as never),
  ]
  const { application, store } = await openTestPage({ elements, entries })
  const list = await store.list({ id: 1 }).load()
  const html = await makeEntryHtml(application)({ list, listEntry: logo, options: { includeComments: false } })

  const { body } = new DOMParser().parseFromString(html, 'text/html')
  expect(body.querySelector('h1')?.textContent).toBe(evil)
  expect([...body.querySelectorAll('script, img, [onclick], [onerror]')]).toEqual([])
  expect([...body.querySelectorAll('a')].map(link => link.getAttribute('href'))).toEqual(['https://example.org/?a="b"'])
  expect(body.querySelector('.print-list-entry__category-item')?.getAttribute('style')).toBeNull()
  const written = body.textContent ?? ''
  for (const each of ['Two birds', 'javascript:alert(1)', 'Bird', 'Comes beforeSite', 'Sizes<i>small'])
    expect(written).toContain(each)
  expect(body.querySelectorAll('.fa-circle-thin, .fa-check-circle')).toHaveLength(2)
})

test('a text without markup and a comment keep their lines', async () => {
  const elements = [{ ...aField('Textfield', 'parts'), id: 2 }]
  const order = anEntry('Order', { parts_text: '12 balusters\n1 handrail' } as never)
  const comment = {
    uuid: 'said',
    type: TYPE.COMMENT,
    created_in: CREATED_IN.LIST_ENTRY,
    listId: 1,
    listEntryUUID: 'Order',
    message: 'Thank you\nCall back',
    created_at: '2031-03-03T11:30:00.000Z',
  } as Activity
  const { application, store } = await openTestPage({
    elements,
    entries: [order],
    more(step) {
      step.set('ACTIVITIES', { listId: 1 }, { said: comment })
      const synchronization = { listId: 1, wasSynchronizedAtLeastOnce: true, activitiesFilter: FILTER.NONE }
      step.set('LIST_SYNCHRONIZATION', { listId: 1 }, synchronization as never)
    },
  })
  const list = await store.list({ id: 1 }).load()
  const frame = document.body.appendChild(document.createElement('iframe'))
  frame.width = '900'
  await fillFrame(frame, 'Order', await makeEntryHtml(application)({ list, listEntry: order }))

  const printed = [...(frame.contentDocument?.querySelectorAll('.print-list-entry__lines') ?? [])].map(element => {
    const range = new Range()
    range.selectNodeContents(element)
    return [element.textContent, new Set([...range.getClientRects()].map(({ top }) => top)).size]
  })
  expect(printed).toEqual([
    ['12 balusters\n1 handrail', 2],
    ['Thank you\nCall back', 2],
  ])
})
