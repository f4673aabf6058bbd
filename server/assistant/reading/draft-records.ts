import { formatChinaTime } from '@/ledger/calendar'
import { dayName } from '@/ledger/date-names'
import { defaultAccount, offeredAccounts } from '@/ledger/offered-accounts'
import type { SentenceDraft } from '@/protocol/assistant'
import { tellAmount } from '../../accounting/amounts'
import { inOrder } from '../../journal/in-order'
import { openJournal } from '../../journal/journal'
import { capabilitiesOf } from '../../books/rights'
import { readPreferences } from '../../preferences/preferences'
import type { Answer } from '../figures/answer'
import { readSentence } from './read-sentence'
import type { Surroundings } from './surroundings'
import type { Asked } from '../figures/asked'

/** What the sentences of a book's members are understood by: its lists, and what the member prefers. */
export function readSurroundings({ database, book, today }: Omit<Asked, 'message'>): Surroundings {
  const journal = openJournal(database, book)
  const preferences = readPreferences(database, book.user_id, book.id)
  const accounts = inOrder(journal.listLive('account'))
  const usual = (type: 'EXPENSE' | 'INCOME') =>
    defaultAccount(offeredAccounts(accounts, preferences), type, preferences)?.id
  return {
    today,
    now: formatChinaTime(),
    currency: book.currency,
    categories: inOrder(journal.listLive('category')),
    accounts,
    usual: { EXPENSE: usual('EXPENSE'), INCOME: usual('INCOME') },
  }
}

/** Makes drafts of what a message tells. Nothing is booked by it. */
export function draftRecords(asked: Asked): Answer {
  const { drafts, question } = readSentence(asked.message, readSurroundings(asked))
  return drafts ? showDrafts(asked, drafts) : { content: question }
}

const MAY_NOT_ADD = '在这个账本里只能查看，不能记账。请打开自己的账本再说一遍，或者请账本的主人允许记账。'

export function showDrafts({ message, book }: Asked, drafts: SentenceDraft[]): Answer {
  if (!capabilitiesOf(book).add) return { content: MAY_NOT_ADD }
  const [draft] = drafts
  const doubts = [...new Set(drafts.flatMap(({ ambiguities }) => ambiguities))].map((doubt) => `- ${doubt}`)
  if (drafts.length === 1) {
    const content = [`${dayName(draft!.trans_date)}的这一笔，核对后点确认就入账。`, ...doubts].join('\n')
    return { content, card_type: 'TRANSACTION_DRAFT', card_data: draft! }
  }
  const total = drafts.reduce((sum, { amount_minor }) => sum + BigInt(amount_minor), 0n)
  const isOneWay = drafts.every(({ type }) => type === draft!.type)
  const sum = isOneWay ? `，合计 ${tellAmount(total, book.currency)}` : ''
  return {
    content: [`听到 ${drafts.length} 笔${sum}。逐笔核对后一起入账。`, ...doubts].join('\n'),
    card_type: 'TRANSACTION_DRAFTS',
    card_data: { sentence: message, drafts },
  }
}
