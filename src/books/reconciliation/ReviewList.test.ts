import { nextTick, reactive, type ComponentPublicInstance } from 'vue'
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { Review } from './review-record'
import ReviewList from './ReviewList.vue'
import type { StatementRow } from './statement'

test('a decision draws no other row anew, however many are shown', async () => {
  const rows = [2, 3, 4].map((line) => ({ id: `row-${line}`, line, date: '2026-05-01', type: 'EXPENSE' }))
  const review = { rows, candidates: new Map(rows.map(({ id }) => [id, []])), scope: { currency: 'CNY' } }
  const decisions = reactive(new Map<string, string>())
  const drawn: string[] = []
  function noteRow(this: ComponentPublicInstance<{ row?: StatementRow }>) {
    if (this.row) drawn.push(this.row.id)
  }
  mount(ReviewList, {
    props: {
      review: review as unknown as Review,
      decisions,
      isChosenElsewhere: () => false,
      saving: false,
      saved: false,
      failure: '',
    },
    global: { mixins: [{ updated: noteRow }] },
  })
  decisions.set('row-3', 'IGNORE')
  await nextTick()
  expect(drawn).toEqual(['row-3'])
})
