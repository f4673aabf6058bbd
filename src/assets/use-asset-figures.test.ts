import { Failure } from '@/ledger/failure'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fetchAssetsSummary, getAssetsSummarySnapshot, type AssetsView } from '@/link/assets/asset-views'
import { announce } from '@/platform/events'
import { useAssetFigures } from './use-asset-figures'

vi.mock('@/link/assets/asset-views', () => ({
  fetchAssetsSummary: vi.fn(),
  getAssetsSummarySnapshot: vi.fn(),
  fetchAssetsChart: async () => undefined,
  getCachedAssetsChart: () => undefined,
}))
vi.mock('@/link/metadata/entry-metadata', () => ({
  getCachedAccounts: () => [],
  getEntryMetadata: () => ({}),
}))
vi.mock('@/link/figures/financial-projection', () => ({
  ensureFinancialProjection: async () => {},
  getLoadedCheckpoint: () => null,
}))
vi.mock('@/link/login/credentials', () => ({ hasStoredUser: () => true }))
vi.mock('@/link/books/books', () => ({ getCurrentBookCurrency: () => 'CNY' }))
const active = vi.hoisted(() => ({ book: 'one' }))
vi.mock('@/storage/identity', () => ({
  captureIdentity: () => active.book,
  isIdentityCurrent: (book: string) => book === active.book,
}))

enableAutoUnmount(afterEach)

const worth = (net_asset: number) => ({ net_asset }) as AssetsView
const settled = () => new Promise((resolve) => setTimeout(resolve))

/** Answers of the server that the test gives when it likes, in the order of the questions. */
let answers: ((assets: AssetsView) => void)[]

beforeEach(() => {
  answers = []
  vi.mocked(fetchAssetsSummary).mockImplementation(() => new Promise((answer) => answers.push(answer)))
  vi.mocked(getAssetsSummarySnapshot).mockReturnValue(worth(1))
})

async function openPage() {
  let figures!: ReturnType<typeof useAssetFigures>['figures']
  const page = mount({
    setup() {
      figures = useAssetFigures().figures
      return () => null
    },
  })
  const atOnce = figures.value.summary?.net_asset
  await settled()
  return { page, atOnce, shown: () => figures.value.summary?.net_asset }
}

test("the device's figures show at once, the server's when they come", async () => {
  const { atOnce, shown } = await openPage()
  expect(atOnce).toBe(1)
  answers[0]!(worth(2))
  await settled()
  expect(shown()).toBe(2)
})

test('an answer from before the last change is dropped', async () => {
  const { shown } = await openPage()
  vi.mocked(getAssetsSummarySnapshot).mockReturnValue(worth(3))
  announce('sync:outbox_changed')
  await settled()
  answers[0]!(worth(2))
  await settled()
  expect(shown()).toBe(3)
  answers[1]!(worth(4))
  await settled()
  expect(shown()).toBe(4)
})

test('another book never shows the figures of the one before', async () => {
  const { shown } = await openPage()
  vi.mocked(getAssetsSummarySnapshot).mockReturnValue(undefined)
  active.book = 'another'
  answers[0]!(worth(2))
  await settled()
  expect(shown()).toBe(1)
  announce('sync:book_changed')
  expect(shown()).toBeUndefined()
})

test('a page that was left asks for nothing more', async () => {
  const { page, shown } = await openPage()
  page.unmount()
  answers[0]!(worth(2))
  announce('sync:completed')
  await settled()
  expect(shown()).toBe(1)
  expect(answers).toHaveLength(1)
})

test('figures that the device works out itself need no server', async () => {
  const local_projection = { seq: 1, saved_at: 1, count: 1, currency: 'CNY' }
  vi.mocked(getAssetsSummarySnapshot).mockReturnValue({ ...worth(1), local_projection })
  await openPage()
  expect(answers).toEqual([])
})

test('when the server fails, what the device knows stays', async () => {
  vi.mocked(fetchAssetsSummary).mockRejectedValue(new Failure('资产数据暂时不可用'))
  const { shown } = await openPage()
  expect(shown()).toBe(1)
})
