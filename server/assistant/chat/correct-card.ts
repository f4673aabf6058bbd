import { draftsIn, type Answer } from '../figures/answer'
import { CANNOT_CHANGE } from '../answers/elsewhere'
import { findPeriods } from '../answers/periods'
import type { Asked } from '../figures/asked'
import {
  correctDrafts,
  isAboutKind,
  isMeant,
  readCorrections,
  type Correction,
} from '../reading/correct-drafts'
import { showDrafts } from '../reading/draft-records'
import { plainText } from '../reading/plain-text'
import { SAYS_NO_MORE } from '../reading/read-items'
import { WHICH_DAY } from '../reading/questions'
import type { ChatQuestion } from './conversation'

/** Puts drafts right that were made before. The new card takes the place of the old one: both would be booked. */
export function correctCard(
  asked: Asked,
  before: ChatQuestion[],
): (Answer & { replaces?: string }) | undefined {
  const corrections = readCorrections(asked, before.at(-1)?.content)
  if (!corrections.length) return undefined
  const answers = before.flatMap(({ answer }) => answer ?? []).reverse()
  const cards = answers.flatMap((answer) => {
    const isReplaced = answers.some(({ replaces }) => replaces === answer.id)
    const drafts = isReplaced ? undefined : draftsIn(answer)
    return drafts ? { answer, drafts } : []
  })
  const [{ leansOn }] = corrections as [Correction]
  if (leansOn && !leadsOn(leansOn, before.at(-1)?.answer)) return undefined
  // 这个月餐饮 wants to know something.
  if (leansOn === 'KIND' && findPeriods(plainText(asked.message), asked.today).length) return undefined
  const card = cards.find(({ drafts }) => corrections.some((one) => drafts.some(isMeant(one)))) ?? cards[0]
  const drafts = corrections.reduce(correctDrafts, card?.drafts)
  if (!card || !drafts) return undefined
  if (card.answer.card_status === 'COMMITTED') return { content: CANNOT_CHANGE }
  return { ...showDrafts(asked, drafts), replaces: card.answer.id }
}

/** Whether an answer made drafts, or ones of which just that is in doubt. */
function leadsOn(leansOn: Correction['leansOn'], answer?: ChatQuestion['answer']): boolean {
  const drafts = (answer && draftsIn(answer)) ?? []
  if (leansOn === 'DRAFT') return drafts.length > 0
  if (answer?.card_status === 'COMMITTED') return false
  return drafts.some(({ ambiguities, notes }) =>
    leansOn === 'DAY'
      ? ambiguities.includes(WHICH_DAY)
      : SAYS_NO_MORE.test(notes.replace('收到', '')) && ambiguities.some(isAboutKind),
  )
}
