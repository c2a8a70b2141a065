/*
 * Runs `placeDropdown` over a table of toggle corners, dropdown sizes and wishes, all on one page.
 * Each row lays its wishes over a shared set and lists only the placement fields that matter to
 * it.
 */
import { expect, test } from 'vitest'
import { type DropdownWishes, placeDropdown } from './dropdown-placement'

/**
 * Without a preferred side, a toggle left of 500 prefers right and one above 400 prefers down.
 */
const page = { width: 1000, height: 800 }
const usual: DropdownWishes = {
  maxHeightInDropdownMode: 500,
  maxWidthInDropdownMode: null,
  coverUpToggleElement: false,
  showDropdownArrow: false,
}

// Forced down from top 500, the toggle ends at 530; a gap of 5 on both sides leaves 800 - 535 - 5
// = 260. In the last row the arrow's gap of 15 leaves 435 above, too little for 600, so it covers
// the toggle with 800 - 10 = 790.
test.each<[string, [left: number, top: number], [width: number, height: number], Partial<DropdownWishes>, object]>([
  [
    'upper left: down and right',
    [100, 100],
    [300, 200],
    {},
    { opensDown: true, opensRight: true, top: 135, left: 100, maxHeight: 500, maxWidth: 895 },
  ],
  [
    'lower right: up and left',
    [800, 700],
    [300, 200],
    {},
    { opensDown: false, opensRight: false, bottom: 105, right: 100, maxHeight: 500 },
  ],
  [
    'too little room below, more above',
    [100, 500],
    [300, 400],
    { preferredDropdownPositionY: 'bottom' },
    { opensDown: false },
  ],
  [
    'the same, but forced',
    [100, 500],
    [300, 400],
    { preferredDropdownPositionY: 'bottom', forcePreferredPosition: true },
    { opensDown: true, maxHeight: 260 },
  ],
  [
    'the top can not be forced',
    [100, 100],
    [300, 400],
    { preferredDropdownPositionY: 'top', forcePreferredPosition: true },
    { opensDown: true },
  ],
  [
    'too little room on the right, more on the left',
    [600, 100],
    [500, 200],
    { preferredDropdownPositionX: 'right' },
    { opensRight: false },
  ],
  ['never closer than 5 to the side', [2, 100], [300, 200], {}, { left: 5 }],
  ['on the page, even if its toggle reaches out', [950, 100], [300, 200], {}, { opensRight: false, right: 5 }],
  ['with an arrow', [100, 100], [300, 200], { showDropdownArrow: true }, { hasArrow: true, top: 145 }],
  [
    'over the toggle',
    [100, 100],
    [300, 200],
    { coverUpToggleElement: true, showDropdownArrow: true },
    { hasArrow: false, top: 100, minHeight: 30, minWidth: 100 },
  ],
  [
    'as high as there is room',
    [100, 100],
    [300, 200],
    { maxHeightInDropdownMode: null, maxWidthInDropdownMode: 350 },
    { maxHeight: 660, maxWidth: 350 },
  ],
  [
    'without room on either side, but made to be seen whole: over the toggle',
    [100, 450],
    [300, 600],
    { maxHeightInDropdownMode: null, showDropdownArrow: true },
    { opensDown: false, hasArrow: false, top: 5, maxHeight: 790 },
  ],
])('%s', (_case, [left, top], [width, height], wishes, expected) => {
  // The expected numbers rest on this fixed size: at left 950 the toggle ends at 1050, is cut to
  // 995, and gives `right: 5`.
  const toggle = { left, top, width: 100, height: 30 }
  // Fields that a row leaves out go unchecked.
  expect(placeDropdown(toggle, { width, height }, page, { ...usual, ...wishes })).toMatchObject(expected)
})
