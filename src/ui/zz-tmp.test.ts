/*
 * Compares the skins in code with the Markdown tables of a text that must lie under `/tmp/parts`.
 * The first part checks single fields of three skins, the second the catalogue of all built-in
 * ones.
 */
import { readFileSync } from 'node:fs'
import { test, expect } from 'vitest'
import { resolveSkin, builtinSkins } from './skins'
test('part', () => {
  const text = readFileSync('/tmp/parts/3.141.md', 'utf8')
  const rows = text.split('\n').filter((l) => /^\| `\w+` \| .*linear|^\| `\w+` \| ("|–)/.test(l))
  let n = 0
  for (const row of rows) {
    const [, field, ...cells] = row.split(' | ').map((c) => c.replace(/^\| |\|$/g, '').trim())
    const name = row.match(/^\| `(\w+)`/)![1]!
    // The text before the first bar is empty and the field name follows, so the three skins' cells
    // are at 2 to 4.
    const values = row.split('|').slice(2, 5).map((c) => c.trim())
    ;['amber_gold', 'omni_boy', 'forbidden_crimson'].forEach((id, i) => {
      const v = values[i]!
      // Only quoted values and the dash, which stands for a field that is not set, are compared.
      // Other cells are passed over and not counted in `n`.
      if (!v.startsWith('"') && v !== '–') return
      n++
      expect((resolveSkin(id) as any)[name] ?? '–', `${id}.${name}`).toBe(v === '–' ? '–' : v.slice(1, -1))
    })
  }
  console.warn('compared', n)
  const cat = text.split('\n').filter((l) => /^\| \d+ \| /.test(l))
  expect(cat.length).toBe(28)
  // Rows are matched by position, so the table must keep the order of `builtinSkins`.
  cat.forEach((l, i) => {
    const [, , id, name, tag, category, dark, extras, points] = l.split('|').map((c) => c.trim())
    const s = builtinSkins[i]!
    expect([`\`${s.id}\``, `"${s.name}"`, `"${s.tag}"`, s.category ?? '–', s.isDark ? 'yes' : 'no', s.pointsPrice ? `${s.pointsPrice} / ${s.permanentPointsPrice}` : '–']).toEqual([id, name, tag, category, dark, points])
    if (s.frames) expect(extras).toContain(s.frames[0]!.match(/frames\/(.*)_01/)![1])
  })
})
