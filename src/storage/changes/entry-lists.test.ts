/*
 * Checks how queued drafts are laid over a list from the server.
 */
import { expect, test } from 'vitest'
import { mergeMetadataDrafts } from './entry-lists'

const category = (id: string, name: string) => ({ id, name, type: 'EXPENSE' as const })

test('drafts replace, add and remove entries of the list', () => {
  const drafts = [
    { row: category('b', '新名') },
    { row: category('c', '新的') },
    { row: { ...category('a', ''), is_deleted: 1 } },
  ]
  const merged = mergeMetadataDrafts([category('a', '甲'), category('b', '乙'), category('d', '丁')], drafts)
  // `b` keeps its place under its new name, `c` joins at the end, and `a` is dropped.
  expect(merged.map((row) => row.name)).toEqual(['新名', '丁', '新的'])
})
