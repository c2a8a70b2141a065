/** Two people write in the same form: nobody's words or switches go without a word. */
import { expect, test } from 'vitest'
import { findFormEdits } from '#shared/forms/changes'
import type { FormPage, SuccessPage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { AnyAction } from '../interfaces'
import { openTeam } from '../testing/team'

test.each([true, false])(
  'texts and switches of a form keep what both have done, also after an undo, online: %s',
  async isOnline => {
    const { mara, jonas, ask, act, undo, told, list, listId } = await openTeam()
    const uuid = createUUID()
    const page: FormPage = { key: 'one', title: 'Hall', text: 'Hello.', submitButtonText: null, controls: [] }
    const successPage: SuccessPage = { title: 'Thanks', text: 'See you.', offerToRestartForm: false, centered: true }
    const settings = { pages: [page], successPage }
    await ask(
      'POST lists/:listAllId/views',
      { uuid, name: 'Form', type: viewTypes.FORM, isPublic: true, settings },
      list,
    )
    await mara.load('VIEWS', 'load', { listId })
    await mara.catchUp()
    const read = async () => {
      const views = await ask('GET users/me/lists/:listAllId/views', list)
      const stored = views.find(each => each.uuid === uuid)?.settings as typeof settings | undefined
      return { intro: stored?.pages[0]?.text, ...stored?.successPage }
    }
    const ofText = (text: string) => ({ formChange: { edits: findFormEdits([page], [{ ...page, text }]) } })
    const ofSuccess = (changes: Partial<SuccessPage>) => ({
      settings: { successPage: { ...successPage, ...changes } },
      changedSettings: ['successPage'],
      base: { values: { settings: { successPage } } },
    })
    const byJonas = async (change: object) =>
      void (await jonas.ask('PUT lists/:listAllId/views/:viewAllId', change, { ...list, viewAllId: uuid }))

    const doTheirs = async () => {
      await byJonas(ofText('Open till 5. Hello.'))
      await byJonas(ofSuccess({ offerToRestartForm: true, text: 'Come again. See you.' }))
    }
    if (isOnline) await doTheirs()
    mara.setOnline(isOnline)
    const change = (payload: object) =>
      act({ action: 'UPDATE_LIST_VIEW', identifiers: { listId, uuid }, payload } as AnyAction)
    const changes = [
      change(ofText('Hello. It is free.')),
      change(ofSuccess({ centered: false, text: 'See you. Bye.' })),
    ]
    if (!isOnline) await doTheirs()
    mara.setOnline(true)
    const [written, switched] = (await Promise.all(changes)) as [string, string]
    await mara.catchUp()
    expect(await read()).toEqual({
      ...successPage,
      intro: 'Open till 5. Hello. It is free.',
      text: 'Come again. See you. Bye.',
      offerToRestartForm: true,
      centered: false,
    })
    await undo(switched)
    await undo(written)
    expect([await read(), told()]).toEqual([
      { ...successPage, intro: 'Open till 5. Hello.', text: 'Come again. See you.', offerToRestartForm: true },
      [],
    ])
    mara.end()
  },
)
