import { expect, test } from 'vitest'
import { splitTabs } from './fitting-tabs'

test.each([
  [['Table', 'Board', 'List', 'Files'], 4],
  // In letters that are wider, as many words need more room.
  [['テーブル', 'ボード', 'リスト', 'ファイル'], 2],
  [['表格', '看板', '清單', '檔案'], 4],
])('of %j there is room for %d', (names, count) => {
  const views = names.map(name => ({ name, uuid: name }))
  expect(splitTabs(views, 370, views[0]?.uuid ?? '').shown).toHaveLength(count)
})
