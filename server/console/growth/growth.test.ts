/*
 * Checks the two lists of the growth pages against a real database with a clock set by hand. Each
 * test opens its own household, plays registrations and downloads at chosen minutes, and then
 * compares rows, figures, searches and masking. The minutes matter: they give the order of the
 * invitations and decide which downloads belong to today.
 */
import { expect, test, vi } from 'vitest'
import type { DownloadsQuestion, InvitationsQuestion } from '@/protocol/console/growth'
import { addUser } from '../../people/users'
import { noteDownload } from '../../releases/downloads'
import { bookWith } from '../../testing/book-with'
import { listDownloads } from './downloads'
import { listInvitations } from './invitations'

// Only `Date` is faked, so real timers still run.
vi.useFakeTimers({ toFake: ['Date'] })

/** After eleven in the evening, in China. */
const wait = (minute: number) => vi.setSystemTime(Date.parse('2027-01-01T15:00:00Z') + minute * 60_000)

/** Mama has an account, and a code to invite by. */
function openHousehold() {
  const { database, book } = bookWith('CNY', [])
  const mama = database.get<{ id: string; code: string }>(
    'SELECT id, invite_code AS code FROM users WHERE id = ?',
    book.user_id,
  )!

  // Without `userId` the download is a visitor's. Platform and browser stay the same, so visitors
  // differ here by their address alone.
  function download(minute: number, network: string, more: { userId?: string; code?: string } = {}) {
    wait(minute)
    const { userId, code: invite_code } = more
    const report = { platform: 'android', version_code: '351', user_agent: 'Phone', invite_code }
    noteDownload(database, report, { userId, network })
  }
  function register(minute: number, phone: string, invitedBy?: string) {
    wait(minute)
    return addUser(database, { phone, password: '', invitedBy }).id
  }
  return { database, mama, download, register }
}

test('a code leads to an account, or to a download by somebody who has none', () => {
  const { database, mama, download, register } = openHousehold()
  const list = (question: InvitationsQuestion = {}, isUnlocked = true) =>
    listInvitations(database, question, isUnlocked)
  // With no records at all the share must be `0.0%` and not a division by zero, and the empty list
  // still has one page.
  expect(list()).toMatchObject({ items: [], page: 1, total_pages: 1, stats: { conversion_rate: '0.0%' } })

  const papa = register(1, '13900000002', mama.id)
  register(2, '13700000003', mama.id)
  register(3, '13600000004')
  download(4, '10.0.0.1', { code: mama.code })
  download(5, '10.0.0.2', { code: mama.code, userId: papa })
  download(6, '10.0.0.3', { code: 'NOBODYS' })
  download(7, '10.0.0.4')

  // Four accounts are Mama and the three registered here. Her code came with the downloads of
  // minutes 4 and 5, but the latter has an account and makes no record of its own. That leaves two
  // registrations among three records, 66.7%.
  expect(list().stats).toEqual({
    total_inviters: 4,
    total_registered: 2,
    total_invite_downloads: 2,
    conversion_rate: '66.7%',
  })
  const shown = list().items.map((row) => [row.created_at, row.status_label, row.invitee_username])
  expect(shown).toEqual([
    ['2027-01-01 23:04', '已下载待注册', '10.0.0.1'],
    ['2027-01-01 23:02', '已完成注册', '13700000003'],
    ['2027-01-01 23:01', '已完成注册', '13900000002'],
  ])

  const find = (question: InvitationsQuestion, isUnlocked?: boolean) =>
    list(question, isUnlocked).items.map((row) => row.invitee_username)
  expect(find({ search: ` ${mama.code.toLowerCase()} ` })).toHaveLength(3)
  expect(find({ search: '1370' })).toEqual(['13700000003'])
  // While locked, `1370` reaches into the hidden digits of `137****0003`. A hit would give one of
  // them away.
  expect(find({ search: '1370' }, false)).toEqual([])
  expect(find({ status: 'downloaded' })).toEqual(['10.0.0.1'])
  expect(find({ status: 'registered' }, false)).toEqual(['137****0003', '139****0002'])
  // Three records at two a page make two pages, so page 9 falls back to the last.
  expect(list({ page: 9, page_size: 2 })).toMatchObject({ total: 3, page: 2, total_pages: 2 })
})

test('downloads are counted for each person, and for each device of a visitor', () => {
  const { database, mama, download } = openHousehold()
  download(50, '10.0.0.1')
  download(51, '10.0.0.1', { userId: mama.id })
  download(61, '10.0.0.2', { userId: mama.id })
  download(62, '10.0.0.1', { code: 'ABCD' })

  const list = (question: DownloadsQuestion = {}) => listDownloads(database, question, false)
  // Newest first: the visitor's download of minute 62 is their second from that address, and
  // Mama's in between, from the same address, does not add to it.
  expect(list().items.map((row) => [row.username, row.is_registered, row.download_count])).toEqual([
    ['访客', false, 2],
    ['138****0000', true, 2],
    ['138****0000', true, 1],
    ['访客', false, 1],
  ])
  // At 60 minutes a new day begins in China.
  expect(list().stats).toEqual({ total_pv: 4, unique_uv: 2, today_downloads: 2, registered_ratio: '50.0%' })
  // The code `ABCD` is found in small letters too. The address finds Mama's download along with
  // the visitor's two, and her whole number finds her even while the list is locked.
  expect(list({ search: 'abc' }).total).toBe(1)
  expect(list({ search: '10.0.0.1' }).total).toBe(3)
  expect(list({ search: '13800000000' }).total).toBe(2)
  expect(list({ platform: 'ios' }).total).toBe(0)
})
