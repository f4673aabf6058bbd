/*
 * Puts questions to the rules about one small book and looks for the telling part of each answer,
 * then completes records over several messages and checks their accounts. All tests share the
 * database, and two of them change it: one gives the user a nickname, the other chooses an account
 * for incomes. Neither change is undone, so the order of the tests matters.
 */
import { expect, test } from 'vitest'
import type { SentenceDraft } from '@/protocol/assistant'
import { changePreferences } from '../../preferences/preferences'
import { bookWith } from '../../testing/book-with'
import { answerByRules } from './answer-by-rules'

const from = (account_id: string) => ({ account_id, account_name: account_id })

/**
 * The expected sums come from these rows: water and power are 86 + 213.40 = 299.40, with the rent
 * 4,799.40, and the credit card has 399 + 300 = 699. Only the amount with a plus is an income.
 */
const { database, book } = bookWith(
  'CNY',
  [
    ['2026-12-01', '住房', '4500', '房租', from('招商银行')],
    ['2026-12-02', '餐饮', '58', '午饭'],
    ['2026-12-03', '餐饮', '199', '海底捞'],
    ['2026-12-05', '住房', '86', '水费'],
    ['2026-12-05', '住房', '213.40', '电费'],
    ['2026-12-06', '购物', '399', '羽绒服', from('中信信用卡')],
    ['2026-12-07', '交通', '300', '加油', from('中信信用卡')],
    ['2026-12-08', '医疗', '65', '给妈妈买药'],
    ['2026-12-10', '礼金', '500', '表哥结婚红包'],
    ['2026-12-15', '餐饮', '19', '瑞幸'],
    ['2026-12-25', '红包', '+88', '群里抢的'],
  ],
  [
    { name: '招商银行', type: 'DEBIT_CARD', sub_title: '工资卡' },
    { name: '中信信用卡', type: 'CREDIT_CARD' },
  ],
)
/**
 * On this day 这个月 is the December of the rows above. The messages in before are those that came
 * earlier in the talk.
 */
const ask = (message: string, before: string[] = []) =>
  answerByRules({ database, book, message, today: '2026-12-31' }, before)

const BY_PERSON = '我还不会按人统计'

// Who spends and who is spent on must be told apart: 妈妈花了多少 is declined, while 给妈妈花了多少 finds the
// note 给妈妈买药.
test.each([
  ['妈妈这个月花了多少', BY_PERSON],
  ['这个月我老公一共花了多少', BY_PERSON],
  ['二姨上个月用了多少钱', BY_PERSON],
  ['妈妈和丈夫花了多少', BY_PERSON],
  ['给妈妈花了多少', '「妈妈」支出 **¥65.00**'],
  ['招行这个月扣了多少', '「招商银行」支出 **¥4,500.00**'],
  ['工资卡花了多少', '「招商银行」支出 **¥4,500.00**'],
  ['中信卡刷了多少', '「中信信用卡」支出 **¥699.00**'],
  ['信用卡加油花了多少', '「中信信用卡 · 加油」支出 **¥300.00**'],
  ['红包发了多少', '「红包」支出 **¥500.00**'],
  ['抢了多少红包', '「红包」收入 **¥88.00**'],
  ['红包一共多少', '「红包」支出 **¥500.00**（1 笔），收入 **¥88.00**'],
  ['水电费一共多少', '「水电费」支出 **¥299.40**（2 笔）'],
  ['咖啡花了多少', '「咖啡」支出 **¥19.00**'],
  ['12月最贵的一顿饭', '- 12月3日 海底捞 ¥199.00'],
  ['买过最贵的东西', '## 金额最大的 5 笔'],
  ['最贵的一件衣服', '相近的有：2026年12月「服饰相关」支出 **¥399.00**'],
  ['外婆看病拿药花了多少', '¥65.00'],
  ['加油加了几次', '「加油」支出 **¥300.00**（1 笔）'],
  ['招行进账多少', '没有「招商银行」的收入记录'],
  ['房租水电加起来多少', '（1 笔）。\n2026年12月「水电」支出 **¥299.40**（2 笔）。\n一共支出 **¥4,799.40**'],
  ['12月中信卡都刷了些啥', '- 12月6日 羽绒服 ¥399.00'],
  ['给表哥随了多少礼', '「表哥」支出 **¥500.00**'],
  ['给表哥转了几次钱', '「表哥」支出 **¥500.00**'],
  ['车子花了多少', '「车子」支出 **¥300.00**'],
  ['电费比水费多多少', '「电费」支出 **¥213.40**（1 笔）。\n2026年12月「水费」支出 **¥86.00**'],
  ['健身花了多少', '没有「运动」的支出记录。'],
])('%s', async (question, answer) => {
  expect((await ask(question)).content).toContain(answer)
})

test('a member of the book is somebody, too', async () => {
  database.run('UPDATE users SET nickname = ? WHERE id = ?', '小满', book.user_id)
  expect((await ask('小满这个月花了多少')).content).toContain(BY_PERSON)
})

// The later message gives what was lacking, and the category may come from it: 饭钱 makes the
// transfer 餐饮. Amounts are reckoned, too: 2 × 40 = 80 and 129 − 20 = 109.
test.each([
  [['给小王转账500'], '过节的红包', ['礼金', '给小王 过节的红包', 500]],
  [['给小王转账500'], '饭钱', ['餐饮', '给小王 饭钱', 500]],
  [['转了500'], '压岁钱', ['其他', '压岁钱', 500]],
  [['给小王转账', '500'], '房租', ['住房', '房租', 500]],
  [['电影票'], '2张每张40', ['娱乐', '电影票 2张', 80]],
  [['外套'], '129减20', ['服饰', '外套', 109]],
])('after %j, %s completes the record', async (before, message, record) => {
  const { category_name, notes, amount } = (await ask(message, before)).card_data as SentenceDraft
  expect([category_name, notes, amount]).toEqual(record)
})

const accountOf = async (message: string) => ((await ask(message)).card_data as SentenceDraft).account_name

test('a record goes to the account that the settings name', async () => {
  // Where nobody has chosen, they name the one for the salary.
  expect(await accountOf('发了奖金25000')).toBe('招商银行')
  // This has to come after the first check, which needs a book without a choice. The choice holds
  // for incomes only: the taxi still goes to 招商银行.
  changePreferences(database, book.user_id, book.id, { default_income_account_id: '中信信用卡' })
  expect([await accountOf('发了奖金25000'), await accountOf('打车20')]).toEqual(['中信信用卡', '招商银行'])
})
