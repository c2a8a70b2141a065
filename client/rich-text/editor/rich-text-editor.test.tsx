/*
 * Drives the editor component in a real browser and checks what reaches the text it was given.
 * Each test mounts it over an in-memory record of text and type, acts by keyboard, menu, clipboard
 * or file, and then compares that record or the DOM. Changes may arrive late, so many assertions
 * poll, while a plain one states that the change is there at once. Awaiting the editor's own field
 * before acting tests the editor proper; acting earlier tests the plain textarea that stands in
 * until the editor has loaded, and the handover between the two.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { applicationScope, setTexts } from '#client/core'
import { keepBothTexts } from '#shared/text/join-texts'
import { copiedValuesType } from '#shared/text/pasted-lines'
import { texts, withKit } from '../../catalogue/testing'
import { pageServices, show } from '../../core/testing'
import { makeMarkdownService } from '../texts/markdown-service'
import { makeTextfieldControlService, type TextType } from '../texts/text-service'
import { type ButtonInterface, RichTextEditor } from './rich-text-editor'

/** The first editor of a run has to be fetched. */
const soon = { timeout: 60_000 }
/**
 * What an upload resolves with. The image mimetype sends it down the picture branch, and its
 * fileName, not the name of the pasted file, becomes the alt text. The address is '/files/abc'
 * because the stubbed imageUrl answers that for every file.
 */
const stored = {
  id: 1,
  shortId: 'abc',
  listId: 1,
  fileName: 'b.png',
  mimetype: 'image/png',
}

interface Circumstances {
  /**
   * Left out, the editor has no way to store files and refuses them. Promise<never> fits whatever
   * type the editor expects, so tests cast their stored record.
   */
  uploadFile?: (file: File) => Promise<never>
  /** The converter answers only then. */
  converterLoads?: Promise<void>
}
/**
 * Mounts one editor with stubbed services and returns the handles to drive it. It can be called
 * several times in a test: every call has its own record, buttons and answer to the loss question.
 */
function open(text: string, textType: TextType, { uploadFile, converterLoads }: Circumstances = {}) {
  setTexts(texts)
  const TavrikUrlService = { getAttributesForLink: ({ url }: { url: string }) => ({ href: url }) } as never
  const converter = makeTextfieldControlService({ TavrikUrlService })
  // Holds back only the conversions the editor asks for itself; the markdown service below gets
  // the plain converter. Without converterLoads the await passes at once.
  const convertRichText: typeof converter.convertRichText = async (...given) => {
    await converterLoads
    return converter.convertRichText(...given)
  }
  const application = withKit(pageServices())
    .provide('TavrikUrlService', TavrikUrlService)
    .provide('TextfieldControlService', { ...converter, convertRichText })
    .provide('MarkdownService', makeMarkdownService({ TextfieldControlService: converter } as never))
    .provide('TavrikEmbedRenderService', {
      localEmbedProviders: [{ urlParser: (url: string) => url.includes('/c/a/i/7') }],
      // Comes out again as tavrik-inline="entry" in the test that pastes an entry's address.
      findEmbedIdentifier: () => 'entry',
    } as never)
    .provide('TavrikFileService', { shouldPastedFilesBeIgnored: () => false, imageUrl: () => '/files/abc' } as never)
    .provide('TavrikConfirmService', { confirmAsBoolean: async () => isLossAccepted } as never)
  // The confirm stub above reads this only when asked, so a later acceptLoss counts for the
  // questions that follow. Until then each question is answered with no.
  let isLossAccepted = false
  // The editor reads and writes this very object, so a test may also assign to it to change the
  // text behind the editor's back.
  const written: { text: string; textType: TextType } = { text, textType }
  const setText = vi.fn((changed: string) => {
    written.text = changed
  })
  let buttons: ButtonInterface | undefined
  const textApi = {
    getText: () => written.text,
    setText,
    getTextType: () => written.textType,
    setTextType(type: TextType) {
      written.textType = type
    },
    uploadFile,
  }
  const place = show(
    <RichTextEditor textApi={textApi} label="Notes" onButtonInterface={given => (buttons = given)} />,
    applicationScope(application),
  )
  // Waits for the editor proper: the early textarea is neither contenteditable nor of the source
  // class. expect.fail throws, and a throw is what makes waitFor try again.
  const field = () =>
    vi.waitFor(
      () =>
        place.querySelector<HTMLElement>('[contenteditable=true], .tavrik-rich-text-editor__source') ?? expect.fail(),
      soon,
    )
  // Looks for the item in the whole document, not just in the editor's place, and by its exact
  // title. It resolves once the item is clicked; the change of type runs on after that, so callers
  // poll for its result.
  const choose = async (title: string) => {
    await userEvent.click(place.querySelector('[aria-haspopup=menu]') as Element)
    const item = await vi.waitFor(
      () =>
        [...document.querySelectorAll('[role^=menuitem]')].find(each => each.textContent === title) ?? expect.fail(),
      soon,
    )
    await userEvent.click(item)
  }
  return {
    place,
    written,
    setText,
    field,
    choose,
    buttons: () => buttons ?? expect.fail(),
    // Needs the button interface only, not the loaded editor: before that is there, the caret goes
    // to the early textarea.
    focus: () => vi.waitFor(() => (buttons ?? expect.fail()).focus('end'), soon),
    acceptLoss() {
      isLossAccepted = true
    },
  }
}

/**
 * Holds what an editor could easily drop: inline styles, a class, a colspan, an image width,
 * nested sub and a video. It ends in plain words, so that typing at the end changes just the last
 * one.
 */
const note =
  '<h2 style="color: red;">Plan</h2><table class="wide"><tbody><tr><td colspan="2">a</td></tr><tr><td>b</td><td>c</td></tr></tbody></table>' +
  '<p>see <img src="/files/x" alt="x" width="90"> <span style="color: red;">red <sub>low</sub></span></p><video src="/files/v" controls=""></video><p>one word</p>'

test('an HTML note keeps all that it holds when a word is changed, and opening it writes nothing', async () => {
  const { written, setText, field, focus } = open(note, 'html')
  const editor = await field()
  await focus()
  await userEvent.keyboard('{End}')
  expect(setText).not.toHaveBeenCalled()
  await userEvent.keyboard('s')
  await expect.poll(() => written.text).toContain('one words')
  // Parsed before it is searched, so the order of attributes or the way a style is spelled doesn't
  // matter here.
  const { body } = new DOMParser().parseFromString(written.text, 'text/html')
  const kept = [
    'h2[style*=red]',
    'table.wide td[colspan="2"]',
    'img[src="/files/x"][width="90"]',
    'span[style*=red] sub',
    'video[src="/files/v"]',
  ]
  expect(kept.filter(selector => !body.querySelector(selector))).toEqual([])
  expect(editor.querySelectorAll('table, img, video')).toHaveLength(3)
  await userEvent.keyboard('{Backspace}')
  // Taking the letter back has to give the very string that was opened, not merely equivalent
  // HTML.
  expect(written.text).toBe(note)
})

test('what two people add to the same note stands there once, whatever spaces it holds', async () => {
  // The double space, the spaces before closing tags and the line break in the code are the traps:
  // were the editor to tidy them, each side would bring changes that nobody made into the merge.
  const began = '<p>Bring  two stakes. </p><pre><code>a\nb</code></pre><p>Plant them. </p><p>Water them.</p>'
  const add = async (words: string) => {
    const { written, focus, field } = open(began, 'html')
    await field()
    await focus()
    await userEvent.keyboard(words)
    await expect.poll(() => written.text).toContain(words)
    return written.text
  }
  // One after the other, as both type with the same keyboard. Each opens the original text, so
  // neither sees the other's words.
  const [theirs, ours] = [await add(' Mow.'), await add(' Rake.')]
  expect(keepBothTexts(began, theirs, ours)).toBe(began.replace('Water them.', 'Water them. Mow. Rake.'))
})

test('line breaks between the tags of a note from elsewhere are not seen', async () => {
  // The break with its indent inside the first paragraph counts as one space; the break between
  // the paragraphs makes no third one.
  const { field } = open('<p>one\n  two</p>\n<p>three</p>', 'html')
  const editor = await field()
  expect([...editor.querySelectorAll('p')].map(each => each.innerHTML)).toEqual(['one two', 'three'])
})

test('what is typed while the editor is on its way stands in the text', async () => {
  const { written, focus, field } = open('<p>a</p>', 'html')
  await focus()
  await userEvent.keyboard('bc')
  await field()
  // Typed into the loaded editor without a new focus, so the caret has to stand behind the 'bc'
  // that was handed over.
  await userEvent.keyboard('d')
  await expect.poll(() => written.text).toBe('<p>abcd</p>')
})

test('whoever goes on to the next field before the editor is there stays in it', async () => {
  const { place, written } = open('<p>a</p>', 'html')
  // Being an input matters: only when focus moves on to a field does the editor leave it there
  // after loading.
  const next = place.appendChild(document.createElement('input'))
  const early = place.querySelector('textarea') as HTMLTextAreaElement
  early.focus()
  early.setRangeText('bc')
  // setRangeText raises no input event of its own, and without one the early words would not be
  // written to the text.
  early.dispatchEvent(new InputEvent('input', { bubbles: true }))
  next.focus()
  await expect.poll(() => place.querySelector('[contenteditable=true]')?.textContent, soon).toBe('abc')
  await userEvent.keyboard('12')
  expect([next.value, written.text]).toEqual(['12', '<p>abc</p>'])
})

test('what is typed is kept when the text is closed before the editor is there', async () => {
  const { place, written, focus, buttons } = open('<p>a</p>', 'html')
  const { waitForText } = buttons()
  await focus()
  await userEvent.keyboard('<b')
  // Written on the keystroke itself: the typed '<b' is escaped and put before the closing tag,
  // which turns '<p>a</p>' into '<p>a&lt;b</p>'.
  expect(written.text).toBe('<p>a&lt;b</p>')
  await userEvent.keyboard('{Backspace}{Backspace}')
  // With the early field empty again the opened text is written back as it was.
  expect(written.text).toBe('<p>a</p>')
  await userEvent.keyboard('c')
  // The early field holds 'c', so this waits until the editor has taken over, and the DOM can be
  // checked without polling.
  await waitForText()
  expect(place.querySelector('[contenteditable=true]')?.textContent).toBe('ac')
})

test('another type keeps the words, and asks before a table goes', async () => {
  const { written, field, choose, acceptLoss } = open('a < b\n<i>c</i>', 'plain')
  await field()
  await choose('Rich text')
  // Plain text is escaped before it is converted, so '<i>' remains a word people can read and
  // doesn't become italics.
  await expect.poll(() => written).toEqual({ textType: 'html', text: 'a &lt; b<br>&lt;i&gt;c&lt;/i&gt;' })
  await choose('Markdown')
  await expect.poll(() => written).toEqual({ textType: 'markdown', text: 'a < b\n\\<i>c\\</i>' })
  // Set past the editor: a change of type reads the text anew through getText, finds the table in
  // it and asks before dropping it.
  written.text = 'x\n\na|b\n-|-\n1|2'
  await choose('Plain text')
  expect(written.textType).toBe('markdown')
  acceptLoss()
  await choose('Plain text')
  await expect.poll(() => written.textType).toBe('plain')
  // Only the words and their order count, not how the cells are laid out.
  expect(written.text.trim().split(/\s+/)).toEqual(['x', 'a', 'b', '1', '2'])
})

test('what is typed while the text changes its type stands in it', async () => {
  let answer = () => {}
  // The executor runs at once, so answer is the real resolver before anything calls it.
  const converterLoads = new Promise<void>(resolve => (answer = resolve))
  const { written, field, focus, choose } = open('<p>a</p>', 'html', { converterLoads })
  await field()
  await focus()
  await choose('Markdown')
  await focus()
  // The first conversion was given '<p>a</p>'. When it answers, the text has become '<p>ab</p>',
  // so the editor converts once more before it changes the type.
  await userEvent.keyboard('b')
  answer()
  await expect.poll(() => written).toEqual({ textType: 'markdown', text: 'ab' })
})

/**
 * A dispatched event has no default action in the browser, so whatever appears was put there by
 * the page's own handlers. They have run by the time this returns. It must bubble and be
 * cancelable, as a real paste is.
 */
function paste(into: Element, fill: (clipboardData: DataTransfer) => void): void {
  const clipboardData = new DataTransfer()
  fill(clipboardData)
  into.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}
const pasteText = (into: Element, type: string, text: string) => paste(into, data => data.setData(type, text))
const pastePictures = (into: Element, ...names: string[]) =>
  paste(into, ({ items }) => {
    // The content is no real picture; name and type are all the editor looks at here.
    for (const name of names) items.add(new File(['x'], name, { type: 'image/png' }))
  })

test('whoever keeps unsaved texts hears of what was typed early, and of what is pasted', async () => {
  const { place, focus, field } = open('<p>a</p>', 'html')
  // Collects targets, since the early textarea and the editor both raise input events that bubble
  // up to the same place.
  const heard = new Set<EventTarget | null>()
  place.addEventListener('input', ({ target }) => heard.add(target))
  await focus()
  await userEvent.keyboard('b')
  const editor = await field()
  await expect.poll(() => heard).toContain(editor)
  // Emptied, so that the paste has to be heard on its own account. The check after it doesn't
  // poll: the event has to come during the paste.
  heard.clear()
  pasteText(editor, 'text/plain', 'c')
  expect(heard).toContain(editor)
})

test('a dropped picture stands where it was dropped, however much is written meanwhile', async () => {
  let answer = (_: never) => {}
  const { written, field, focus } = open('ab', 'markdown', {
    uploadFile: () => new Promise<never>(resolve => (answer = resolve)),
  })
  const source = (await field()) as HTMLTextAreaElement
  await focus()
  // The picture belongs between 'a' and 'b'. Typing 'xy' at the start then moves that place from 1
  // to 3, which gives 'xya', the picture, 'b'.
  source.setSelectionRange(1, 1)
  pastePictures(source, 'b.png')
  source.setSelectionRange(0, 0)
  await userEvent.keyboard('xy')
  answer(stored as never)
  await expect.poll(() => written.text).toBe('xya![b.png](/files/abc)b')
  // The caret was away from the picture's place, so the insertion must leave it behind 'xy'.
  await userEvent.keyboard('z')
  expect(written.text).toBe('xyza![b.png](/files/abc)b')
})

test('a text that can’t hold files says so', async () => {
  const { field, focus } = open('', 'html')
  const editor = await field()
  await focus()
  // There is no uploadFile here and the clipboard holds no HTML to fall back on, so a warning is
  // shown instead.
  pastePictures(editor, 'b.png')
  await expect.element(page.getByText('This text can’t hold files')).toBeVisible()
})

test('a pasted picture that arrives late stands before what was typed meanwhile', async () => {
  let answer = (_: never) => {}
  const { written, field, focus } = open('<p>a</p>', 'html', {
    uploadFile: () => new Promise<never>(resolve => (answer = resolve)),
  })
  const editor = await field()
  await focus()
  pastePictures(editor, 'b.png')
  // The caret stands exactly where the picture will go, so the typed letters have to end up behind
  // that place and the caret behind them.
  await userEvent.keyboard('bc')
  answer(stored as never)
  await expect.poll(() => written.text).toMatch(/^<p>a<img [^>]*>bc<\/p>$/)
  await userEvent.keyboard('d')
  await expect.poll(() => written.text).toMatch(/>bcd<\/p>$/)
})

test('whoever waits for a pasted picture writes on behind it', async () => {
  const { written, field, focus } = open('a', 'markdown', { uploadFile: async () => stored as never })
  const source = await field()
  await focus()
  pastePictures(source, 'b.png')
  await expect.poll(() => written.text).toBe('a![b.png](/files/abc)')
  // Nothing was typed while waiting, so the caret still stood at the picture's place and has to
  // move behind it.
  await userEvent.keyboard('z')
  expect(written.text).toBe('a![b.png](/files/abc)z')
})

test('a picture that is pasted before the editor is there stands in the text when that is closed at once', async () => {
  let answer = (_: never) => {}
  // Taken in order, one for each file: the first upload fails, the second stays open until answer
  // is called.
  const uploads = [
    () => Promise.reject(new Error('too large')),
    () => new Promise<never>(resolve => (answer = resolve)),
  ]
  const { place, written, field, buttons } = open('<p>a</p>', 'html', {
    uploadFile: () => (uploads.shift() ?? expect.fail())(),
  })
  const early = place.querySelector('textarea') as HTMLTextAreaElement
  early.focus()
  pastePictures(early, 'a.png', 'b.png')
  await field()
  // Both uploads have begun once the list is empty. Only from then on is there something for
  // waitForText to wait for, and only then does answer resolve the second.
  await expect.poll(() => uploads).toEqual([])
  const closed = buttons().waitForText()
  answer(stored as never)
  await closed
  // One failed file doesn't keep the others out of the text.
  expect(written.text).toContain('<img src="/files/abc" alt="b.png">')
})

test('a web page that is pasted before the editor is there keeps its formats, between what is typed', async () => {
  const { place, written } = open('<p>a</p>', 'html')
  const early = place.querySelector('textarea') as HTMLTextAreaElement
  early.focus()
  // Goes through the browser's own editing, so the caret moves and an input event follows. From
  // opening to the first check nothing is awaited, which keeps the editor from arriving in
  // between.
  document.execCommand('insertText', false, 'b')
  paste(early, data => {
    data.setData('text/html', '<h2>Plan</h2><ul><li>Cups</li></ul>')
    data.setData('text/plain', 'Plan\nCups')
  })
  document.execCommand('insertText', false, 'c')
  // Whoever leaves without the editor keeps the words.
  expect(written.text).toBe('<p>abPlan<br>Cupsc</p>')
  // The formatted version replaces the plain one: the heading's words join the paragraph that was
  // begun with 'ab', and 'c' goes on in the last list item.
  await expect.poll(() => written.text, soon).toBe('<p>abPlan</p><ul><li><p>Cupsc</p></li></ul>')
})

test('a photo in the HTML of a mail is stored as a file, and a small sign stays in the text', async () => {
  const { written, field, focus, buttons } = open('<p></p>', 'html', { uploadFile: async () => stored as never })
  const editor = await field()
  await focus()
  // The limit is 20,000 letters for the whole address. With its prefix of 22 the first comes to
  // 40,022 and is stored, the second to 30 and stays. The alt text survives, as only the address
  // is swapped.
  const embedded = (length: number) => `data:image/png;base64,${'A'.repeat(length)}`
  pasteText(editor, 'text/html', `<p>Hi <img src="${embedded(40_000)}" alt="Photo"> <img src="${embedded(8)}"></p>`)
  await buttons().waitForText()
  expect(written.text).toBe(`<p>Hi <img src="/files/abc" alt="Photo"> <img src="${embedded(8)}"></p>`)
})

test('the pasted address of an entry shows the entry', async () => {
  const { written, field, focus } = open('<p>a </p>', 'html')
  const editor = await field()
  await focus()
  // Nothing is selected, so the address itself serves as the link's words and the link is marked
  // as an entry.
  pasteText(editor, 'text/plain', 'https://app.example.com/c/a/i/7')
  await expect.poll(() => written.text).toMatch(/<a href="https:..app.example.com.c.a.i.7" tavrik-inline="entry">/)
})

// Each case gives a name, the pasted HTML and the result. Foreign colours and fonts go, while
// weight and slant become strong and em. A picture from the web turns into a link, and one with a
// cid or file address leaves its alt text at most. In the paragraph lists, level2 nests and l1
// starts a new list, numbered because its sign is '1.'. Under pre-wrap, breaks and indents are
// kept. Only a text copied from this editor keeps its style.
test.each([
  [
    'a web page',
    '<h2 class="x" style="color:red">Plan</h2><p style="background:yellow;font-family:Times"><font color="red">One</font> <span style="font-weight:700">two</span> <a href="https://example.org/a" style="color:blue">three</a> <img src="https://example.org/b.png" alt="four" width="9"></p>',
    '<h2>Plan</h2><p>One <strong>two</strong> <a href="https://example.org/a">three</a> <a href="https://example.org/b.png">four</a></p>',
  ],
  [
    'a word processor',
    '<b style="font-weight:normal"><ul style="margin:0"><li style="color:#000"><p><span style="font-size:11pt;font-style:italic">One</span></p></li></ul><table border="1"><tbody><tr><td style="width:9px"><p>two</p></td></tr></tbody></table></b>',
    /^<ul><li><p><em>One<\/em><\/p><\/li><\/ul><table><tbody><tr><td[^>]*><p>two<\/p><\/td><\/tr><\/tbody><\/table>$/,
  ],
  [
    'a word processor that writes lists as paragraphs',
    [
      ['l0 level1', '·&nbsp; ', 'Cups'],
      ['l0 level2', 'o&nbsp; ', 'Large'],
      ['l0 level1', '·&nbsp; ', 'Beans'],
      ['l1 level1', '1.&nbsp; ', 'Call'],
    ]
      .map(
        ([place, sign, words]) =>
          `<p class=MsoListParagraph style='mso-list:${place} lfo1'><![if !supportLists]><span><span style='mso-list:Ignore'>${sign}</span></span><![endif]>${words}</p>`,
      )
      .join(''),
    '<ul><li><p>Cups</p><ul><li><p>Large</p></li></ul></li><li><p>Beans</p></li></ul><ol><li><p>Call</p></li></ol>',
  ],
  [
    'a mail',
    '<div>Hi <img src="cid:part1@mail" alt="Logo"></div><div><img src="file:///a.png">Bye</div>',
    '<p>Hi Logo</p><p>Bye</p>',
  ],
  [
    'a chat',
    '<span style="color: red; white-space: pre-wrap">Bring:\n  cups <b>and</b>\nbeans</span>\n<span>today</span>',
    '<p>Bring:<br>&nbsp;&nbsp;cups <strong>and</strong><br>beans today</p>',
  ],
  [
    'a text of ours',
    '<p data-copied-from="minutes" data-pm-slice="0 0 []" style="color: red">One <span data-comment-uuid="a" class="b">two</span></p>',
    '<p style="color: red;">One two</p>',
  ],
  [
    'one cell of a spreadsheet',
    '<style>td {}</style><table border=0><tr><td height=20>Bread<br>and rolls</td></tr></table>',
    /^<p>Bread<br>and rolls<\/p>$/,
  ],
])('what is pasted from %s keeps its structure, and only its own looks', async (_case, html, expected) => {
  const { written, field, focus } = open('', 'html')
  const editor = await field()
  await focus()
  pasteText(editor, 'text/html', html)
  // A string has to occur somewhere in the text; the patterns with ^ and $ cover all of it.
  await expect.poll(() => written.text).toMatch(expected)
})

/**
 * One of each thing whose plain form is hard to get right: a list that starts at 4 with another
 * inside, an empty paragraph, a cell with two paragraphs, a relative picture address and indented
 * code.
 */
const agenda =
  '<p>Today</p><p>Bring:</p><ol start="4"><li><p>Cups</p><ul><li><p>red</p></li></ul></li><li><p>Beans</p></li></ol><p></p><table><tbody><tr><th><p>Who</p></th><th><p>What</p></th></tr><tr><td><p>Ben</p></td><td><p>Menu</p><p>Wine</p></td></tr></tbody></table><p>Map: <img src="/a.png" alt="Map"></p><pre><code>a:\n  b: 1</code></pre>'
/**
 * The handlers fill the transfer while the event is dispatched, so it is complete on return, and
 * the system's clipboard isn't touched.
 */
const copied = (into: Element) => {
  const clipboardData = new DataTransfer()
  into.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
  return clipboardData
}

test('what is copied out of notes is one line a line elsewhere, and arrives whole in other notes', async () => {
  const first = open(agenda, 'html')
  const editor = await first.field()
  await first.focus()
  await userEvent.keyboard('{Control>}a{/Control}')
  const data = copied(editor)
  // The numbering goes on from 4, the inner list is indented by three spaces, cells are parted by
  // tabs and the two paragraphs of a cell by a space. The picture's address gets the page's
  // origin, since a relative one would lead nowhere elsewhere.
  expect(data.getData('text/plain')).toBe(
    `Today\nBring:\n\n4. Cups\n   - red\n5. Beans\n\nWho\tWhat\nBen\tMenu Wine\n\nMap: ${location.origin}/a.png\n\na:\n  b: 1`,
  )
  const second = open('', 'html')
  const other = await second.field()
  await second.focus()
  paste(other, into => into.setData('text/html', data.getData('text/html')))
  // Cells may come back with spans of 1 spelled out, which mean the same as none. Larger spans
  // stay and would fail the comparison.
  const withoutSpans = (html: string) => html.replace(/ (?:colspan|rowspan)="1"/g, '')
  await expect.poll(() => withoutSpans(second.written.text)).toBe(agenda)
  const third = open('', 'markdown')
  const source = await third.field()
  await third.focus()
  paste(source, into => into.setData('text/html', data.getData('text/html')))
  await expect.poll(() => third.written.text, soon).toContain('4. Cups')
  // Read from the copied HTML, where the address is still relative, unlike in the plain text.
  expect(third.written.text).toContain('![Map](/a.png)')
})

test.each([
  ['html', '<p>Bread</p><p>and rolls</p><p>Milk</p>'],
  ['markdown', 'Bread\nand rolls\nMilk'],
  ['plain', 'Bread\nand rolls\nMilk'],
] as const)('cells of a table of ours arrive without quotes in a text of type %s', async (type, expected) => {
  const { written, field, focus } = open('', type)
  const editor = await field()
  await focus()
  paste(editor, into => {
    // Quotes hold the first cell together across its line break, so these three lines are two
    // cells.
    into.setData('text/plain', '"Bread\nand rolls"\nMilk')
    // Two values, matching the two cells. This type beside the plain text tells the editor that
    // the quotes are no part of the words.
    into.setData(copiedValuesType, '{"values":[{},{}]}')
  })
  await expect.poll(() => written.text).toBe(expected)
})

test('a word out of a list or a table is copied without them', async () => {
  const { field, focus } = open('<ul><li><p>Cups</p></li></ul>', 'html')
  const editor = await field()
  await focus()
  await userEvent.keyboard('{ArrowLeft}{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}')
  // The selection lies within one item, so no '- ' comes before the word, as it does when whole
  // lists are copied.
  expect(copied(editor).getData('text/plain')).toBe('ps')
})

// In a paragraph each pasted line becomes its own, the first joining 'Use'; a leading space turns
// into one fixed space and a tab into four. Typing '``` ' first opens a code block, where breaks,
// spaces and tabs stay as they are.
test.each([
  [
    'Use',
    ' port:\n  web: 80\n\tssh: 22',
    '<p>Use port:</p><p>&nbsp;&nbsp;web: 80</p><p>&nbsp;&nbsp;&nbsp;&nbsp;ssh: 22</p>',
  ],
  ['``` ', 'port:\n  web: 80\n\tssh: 22', '<pre><code>port:\n  web: 80\n\tssh: 22</code></pre>'],
])('pasted settings keep their indents, behind “%s”', async (before, pasted, expected) => {
  const { written, field, focus } = open('', 'html')
  const editor = await field()
  await focus()
  await userEvent.keyboard(before)
  pasteText(editor, 'text/plain', pasted)
  await expect.poll(() => written.text).toMatch(expected)
})
