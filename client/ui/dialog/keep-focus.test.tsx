/*
 * Runs keepFocus in a real browser and checks where the focus lands once the focused control is
 * gone. The table holds cases that begin with Enter on a button; the separate tests cover a
 * missing focusout, a field lost while typing, and the mouse. They share one set of listeners and
 * the list of visited elements, so each test builds its own page and walks through it by Tab.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Scope } from '#client/core'
import { keepFocus } from './keep-focus'

const scope = new Scope('page')
keepFocus(scope)
afterEach(() => document.body.replaceChildren())

/**
 * Each case has its markup, what the press does to it, and what should then have the focus: the
 * text of a button, or the tag name of another element.
 */
const cases = {
  'the button of the panel that was closed': {
    page: '<main><button>Workload</button><aside><button id=pressed>Close</button></aside></main>',
    press: (button: Element) => button.parentElement?.remove(),
    next: 'Workload',
  },
  'what took the place of the pressed one': {
    page: '<main><button>Filter</button><p><button id=pressed>Show folders</button></p></main>',
    // Filter was visited too, but the place of the lost button is looked at first, and there
    // stands a button of the same kind.
    press: (button: Element) => {
      button.outerHTML = '<button>Show dashboard</button>'
    },
    next: 'Show dashboard',
  },
  'the row that moved up, while the one that went waits out of sight for its next entry': {
    page: '<main><p><button id=pressed>Flyers</button></p><p><button>Stand</button></p></main>',
    // The row stays connected, so only its visibility tells that it went. Its place was measured
    // when it got the focus.
    press: (button: Element) => button.parentElement?.setAttribute('style', 'position: absolute; visibility: hidden'),
    next: 'Stand',
  },
  'the card that went to another column': {
    page: '<main><p><button id=pressed list-entry-uuid=7a>Flyers</button></p><button>Stand</button><p></p></main>',
    // The same uuid is looked for before the old place, so the card wins over Stand.
    press: (button: Element) => {
      button.remove()
      const column = document.querySelector('p:last-child')
      if (column) column.innerHTML = '<button list-entry-uuid=7a>Flyers, done</button>'
    },
    next: 'Flyers, done',
  },
  'the screen that a link opened': {
    page: '<nav><button>Search</button></nav><main><button id=pressed>Rebrand</button></main>',
    press: (button: Element) => {
      const screen = button.closest('main')
      screen?.remove()
      // The search repeats every 100 ms, so it finds a main that comes after 300. Search was
      // visited, but a lost main leads only to a new one.
      setTimeout(() => document.body.append(document.createElement('main')), 300)
    },
    next: 'main',
  },
  'the answer that took the place of its button, once what dropped down is gone': {
    page: '<main><button>Link</button><fieldset><button>Choose</button></fieldset></main><menu><button id=pressed>Jonas</button></menu>',
    press: (button: Element) => {
      const answer = document.querySelector('fieldset')
      if (answer) answer.innerHTML = 'Jonas <a href="#">Remove</a>'
      ;(button as HTMLElement).blur()
      // While the pressed button can still be reached, the search waits. Then Choose, visited
      // before it, leads to its fieldset, which now holds one control.
      setTimeout(() => button.parentElement?.remove(), 300)
    },
    next: 'fieldset',
  },
  'what is beside the question that was deleted in its long dialog': {
    page: `<main><button>Add question</button><h3><a href="#">E-mail</a></h3></main>
      <div class=tavrik-ui-dialog>${'<button>More</button>'.repeat(20)}<button id=pressed>Delete</button></div>`,
    // Tab passes twenty buttons on the way to Delete. Twelve are remembered per screen, so those
    // of the dialog do not push out the two controls of main.
    press: (button: Element) => {
      button.parentElement?.remove()
      document.querySelector('h3')?.remove()
    },
    next: 'Add question',
  },
}

const focused = () => {
  const element = document.activeElement
  return element?.matches('button') ? element.textContent : element?.localName
}

test.each(Object.entries(cases))('keys go on at %s', async (_next, { page, press, next }) => {
  document.body.innerHTML = page
  const pressed = document.querySelector('#pressed') as HTMLButtonElement
  pressed.onclick = () => press(pressed)
  // Real Tab presses are needed: they mark the user as working by keys and fill the list of
  // visited elements, which a direct focus call would skip.
  while (document.activeElement !== pressed) await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.poll(focused).toBe(next)
})

test('keys go on also where the browser does not tell that the focus went with its element', async () => {
  // A capturing listener on the window runs before the one on the document, so keepFocus never
  // hears of the focusout. Only its watch after Enter can notice the loss.
  const keepSilent = (event: Event) => event.stopImmediatePropagation()
  window.addEventListener('focusout', keepSilent, { capture: true })
  onTestFinished(() => window.removeEventListener('focusout', keepSilent, { capture: true }))
  document.body.innerHTML = '<main><button>Comes after</button><p><input></p></main>'
  const input = document.querySelector('input') as HTMLInputElement
  input.onkeydown = () => setTimeout(() => input.remove(), 300)
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.poll(focused).toBe('Comes after')
})

test('whoever is typing when the field goes presses no button with the next space', async () => {
  document.body.innerHTML = '<main><button>View</button><aside><textarea></textarea></aside></main>'
  const field = document.querySelector('textarea') as HTMLTextAreaElement
  await userEvent.tab()
  await userEvent.tab()
  // The last key is a single letter, which counts as typing. View is no field, so main takes the
  // focus instead of it.
  await userEvent.keyboard('Ready for')
  field.parentElement?.remove()
  await expect.poll(focused).toBe('main')
})

test('whoever uses the mouse finds no control that keys would press', async () => {
  document.body.innerHTML = '<main><button>Workload</button><aside><button id=pressed>Close</button></aside></main>'
  const pressed = document.querySelector('#pressed') as HTMLButtonElement
  pressed.onclick = () => pressed.parentElement?.remove()
  // The press of the pointer ends the work by keys that earlier tests began.
  await userEvent.click(pressed)
  // Longer than the 100 ms before a search; checking at once would pass even if a control got the
  // focus later.
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(document.activeElement).toBe(document.body)
})
