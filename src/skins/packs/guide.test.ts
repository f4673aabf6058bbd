/*
 * Holds the written guide for skin makers to the code: its example must pass validation, and its
 * table must list each token.
 */
import { expect, test } from 'vitest'
import { SKIN_SPEC } from '@/ledger/skins/package/skin-spec'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import SKIN_DEVELOPMENT_GUIDE from './SKIN_DEVELOPMENT.md?raw'

test('the example in the guide is in order', async () => {
  const [, example] = /```json\n([^`]+)```/.exec(SKIN_DEVELOPMENT_GUIDE)!
  expect((await validateSkinPackage(JSON.parse(example!))).manifest.name).toBe('静海')
})

test.each(Object.entries(SKIN_SPEC.tokens))('the guide tells what %s colours', (token, { css, kind }) => {
  // A token without a row gives undefined, which equals neither true nor false, so a missing row
  // fails too.
  const [row] = SKIN_DEVELOPMENT_GUIDE.split('\n').filter((line) => line.startsWith(`| ${token} | ${css} |`))
  expect(row?.includes('（背景）')).toBe(kind === 'background')
})
