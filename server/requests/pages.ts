import { readPage } from '@/ledger/search/search-query'

/** Which of so many rows are on the page that was asked for. Beyond the last page it is the last one. */
export function pageOf(total: number, question: { page?: number; page_size?: number }) {
  const { page: asked, page_size } = readPage(question)
  const total_pages = Math.max(1, Math.ceil(total / page_size))
  const page = Math.min(asked, total_pages)
  return { total, page, total_pages, page_size, start: (page - 1) * page_size }
}
