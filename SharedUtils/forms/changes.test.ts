/*
 * Checks that the edits found between two states of a form lead from one to the other, can be
 * taken back, and can be laid over what somebody else did meanwhile. A seeded generator drives
 * random designs, `send` turns each pair of states into edits, and `changeForm` applies them. The
 * other tests build their states by hand, for cases that chance would hardly hit. Several tests
 * share `start`, so it must stay as it is: `design` works on a clone, and the rest spread what
 * they change.
 */
import { pick } from 'es-toolkit'
import { expect, test } from 'vitest'
import { changeForm, findFormEdits, undoOfFormChange } from './changes'
import type { FormControl } from './controls'
import { canJoinFormChanges, isFormChange, joinFormChanges } from './form-change'
import { controlsOf, type FormPage, makeControl, makePage, readPages, toFirstStoredPages } from './pages'

/** The same numbers for the same seed. */
function makeRandom(seed: number) {
  let state = seed
  return (below: number) => {
    // The product stays far below 2^53, so no digits are lost. Seed 1 gives 48271, and `random(3)`
    // then answers 48271 % 3 = 1. A seed of 0 would stay 0 for ever.
    state = (state * 48271) % 2147483647
    return state % below
  }
}
type Random = ReturnType<typeof makeRandom>

const question = (key: string) => makeControl('textInput', { key, title: key, elementId: 1 })
const start: readonly FormPage[] = ['one', 'two', 'three'].map(key =>
  makePage(String, { key, controls: [question(`${key} a`), question(`${key} b`), question(`${key} c`)] }),
)

/** What one designer does in a row. New questions and titles bear the name. */
function design(pages: readonly FormPage[], name: string, random: Random): readonly FormPage[] {
  // The steps below splice and assign in place, which would otherwise spoil `start` for the next
  // designer and seed.
  const next = structuredClone(pages) as { -readonly [Key in keyof FormPage]: FormPage[Key] }[]
  for (let step = 0; step < 6; step++) {
    // Both may be the same page; a question then moves within it.
    const [page, other] = [next[random(next.length)], next[random(next.length)]] as [FormPage, FormPage]
    const [from, to] = [page, other].map(({ controls }) => controls) as [
      FormPage['controls'][number][],
      FormPage['controls'][number][],
    ]
    // Can be one past the last question: adding then appends, while moving or removing takes
    // nothing.
    const place = random(from.length + 1)
    const added = question(`${name} ${step}`)
    // Functions, so that only the drawn step runs. The last page is never removed, as there would
    // be no page left to draw from.
    const steps = [
      () => from.splice(place, 0, added),
      () => to.splice(random(to.length + 1), 0, ...from.splice(place, 1)),
      () => from.splice(place, 1),
      () => Object.assign(page, { title: `${name} ${step}` }),
      () =>
        next.splice(random(next.length + 1), 0, makePage(String, { key: `${name} page ${step}`, controls: [added] })),
      () => next.length > 1 && next.splice(next.indexOf(page), 1),
      () => next.push(...next.splice(next.indexOf(page), 1)),
    ]
    steps[random(steps.length)]?.()
  }
  return next
}
/** As it arrives at the server. */
const send = (before: readonly FormPage[], after: readonly FormPage[]) => {
  // JSON drops what is undefined and copies the rest, so the edits share no objects with the two
  // states.
  const change = JSON.parse(JSON.stringify({ edits: findFormEdits(before, after) }))
  expect(isFormChange(change)).toBe(true)
  return change
}

test('a form comes out as it was designed, can be taken back, and keeps what two add at once', () => {
  for (let seed = 1; seed <= 100; seed++) {
    const said = `seed ${seed}`
    // Ana, Ben and Later draw from this one generator in turn, so another order of calls gives
    // other designs for the same seed.
    const random = makeRandom(seed * 7919)
    const ana = design(start, 'Ana', random)
    const ben = design(start, 'Ben', random)
    const first = send(start, ana)
    // Ben's edits are found against `start`, not against Ana's result, as when both design at
    // once.
    const second = send(start, ben)
    const alone = changeForm(start, first)
    expect(alone, said).toEqual(ana)
    expect(changeForm(alone, undoOfFormChange(start, first)), said).toEqual(start)
    const later = design(ana, 'Later', random)
    expect(changeForm(start, joinFormChanges(first, send(ana, later))), said).toEqual(later)

    const keys = controlsOf(changeForm(alone, second)).map(({ key }) => key)
    // Only new questions are looked for, since either designer may have deleted one of `start`.
    // Ana's question on a page that Ben deletes survives, because a page that still holds
    // questions is kept.
    const added = controlsOf([...ana, ...ben]).flatMap(({ key }) => (/^Ana|^Ben/.test(key) ? key : []))
    expect(keys, said).toEqual([...new Set(keys)])
    expect(keys, said).toEqual(expect.arrayContaining(added))
  }
})

test('of two who word one question at once neither takes back what the other did, also when that is undone', () => {
  const word = (values: object) =>
    start.map(page => ({
      ...page,
      controls: page.controls.map(control => (control.key === 'one a' ? { ...control, ...values } : control)),
    }))
  const read = (pages: readonly FormPage[]) =>
    pick(controlsOf(pages)[0] as FormControl, ['title', 'description', 'maxLength'])
  const theirs = changeForm(start, send(start, word({ description: 'As on your card', maxLength: 40 })))
  // The edit carries the whole question with its old description, but `changed` names only the
  // title, so only the title is taken from it.
  const ours = send(start, word({ title: 'Your name?' }))
  const both = changeForm(theirs, ours)
  expect(read(both)).toEqual({ title: 'Your name?', description: 'As on your card', maxLength: 40 })
  expect(changeForm(both, undoOfFormChange(start, ours))).toEqual(theirs)
})

test('a change of a page keeps its questions, whatever it says of them', () => {
  const edits = [{ page: 'one', values: { title: 'New', controls: 5, conditionalLogic: null } }]
  expect(changeForm(start, { edits })).toEqual([{ ...start[0], title: 'New' }, ...start.slice(1)])
})

test('a form that nobody has designed yet begins with what both have seen', () => {
  const changes = ['Ana', 'Ben'].map(name => {
    const after = start.map(page =>
      page.key === 'one' ? { ...page, controls: [...page.controls, question(name)] } : page,
    )
    // The first change finds nothing stored and begins with its `start`; the second finds pages
    // and ignores its own.
    return { start, edits: findFormEdits(start, after) }
  })
  const [first] = changes.reduce<readonly FormPage[]>((pages, change) => changeForm(pages, change), [])
  // Both were put behind "one c". Ana goes there first, then Ben goes directly behind "one c" too
  // and pushes Ana back.
  expect(first?.controls.map(({ key }) => key)).toEqual(['one a', 'one b', 'one c', 'Ben', 'Ana'])
})

test('changes go to the server as one, as long as it takes them', () => {
  const change = { edits: Array.from({ length: 2000 }, () => ({ page: 'one', values: { title: 'New' } })) }
  const twice = joinFormChanges(change, change)
  expect([canJoinFormChanges(change, change), isFormChange(twice)]).toEqual([true, true])
  // Both answers must turn at the same size, or a joined change would be refused on arrival.
  expect([canJoinFormChanges(twice, change), isFormChange(joinFormChanges(twice, change))]).toEqual([false, false])
})

test('the heading follows the name of the list, also of a copy, until somebody changes it', () => {
  const read = (name: string, pages?: readonly FormPage[]) =>
    readPages({ settings: { pages }, list: { id: 1, name }, listElements: [] }, String)
  const first = read('Evening on 9 January')
  const edit = (stored: readonly FormPage[] | undefined, values: Partial<FormPage>) => {
    // Edits are found against the pages as read, so a heading that nobody touched is in no edit.
    const seen = read('Evening on 9 January', stored)
    const edits = findFormEdits(seen, [{ ...(seen[0] as FormPage), ...values }])
    return changeForm(stored, { edits, start: toFirstStoredPages(seen) })
  }
  const designed = edit(undefined, { controls: [...(first[0]?.controls ?? []), makeControl('textInput')] })
  const heading = (pages: readonly FormPage[]) => read('Evening on 6 February', pages)[0]?.title
  // The first two never name a title and take the new list name; the third stores "Repairs", which
  // then stays.
  expect([designed, edit(designed, { text: 'Welcome' }), edit(designed, { title: 'Repairs' })].map(heading)).toEqual([
    'Evening on 6 February',
    'Evening on 6 February',
    'Repairs',
  ])
})
