import { reactive, type ComponentPublicInstance } from 'vue'
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { Judging } from './judged-record'
import LineList from './LineList.vue'
import type { StatementRow } from './statement'

const rows = [2, 3, 4, 5].map((line) => ({ id: `row-${line}`, line, date: '2026-05-01', type: 'EXPENSE' }))
const candidates = new Map(rows.map(({ id }) => [id, []]))

function show(decisions: Map<string, string>, mixin = {}) {
  const judged = { rows, candidates, transfers: new Map(), scope: { currency: 'CNY' } } as unknown as Judging
  return mount(LineList, {
    props: {
      judged,
      decisions,
      isChosenElsewhere: () => false,
      pairs: [],
      missing: [],
      onDecide: (id: string, decision: string) => void decisions.set(id, decision),
    },
    global: { mixins: [mixin] },
  })
}

test('a decision opens the next row that waits for one, and draws no other anew', async () => {
  const drawn: string[] = []
  function noteRow(this: ComponentPublicInstance<{ row?: StatementRow }>) {
    if (this.row) drawn.push(this.row.id)
  }
  const decisions = reactive(new Map([['row-3', 'IGNORE']]))
  const list = show(decisions, { updated: noteRow })
  const choices = () => list.findAll('[aria-label=选择审核结果]')
  expect(choices()).toHaveLength(1)
  await choices()[0]!.get('button').trigger('click')
  expect([...decisions]).toEqual([
    ['row-3', 'IGNORE'],
    ['row-2', 'NO_MATCH'],
  ])
  expect(drawn).toEqual(['row-2', 'row-4'])
  expect(list.findAll('[aria-expanded=true]')).toHaveLength(1)
})
