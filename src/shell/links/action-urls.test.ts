import { beforeEach, expect, test, vi } from 'vitest'
import { activeTab, closeAllLayers, details, open, show, tabHistory } from '../navigation'
import { openActionUrl } from './action-urls'

const openWindow = vi.spyOn(window, 'open').mockReturnValue(null)

beforeEach(() => {
  closeAllLayers()
  openWindow.mockClear()
  activeTab.value = 'detail'
  show('review')
})

const shown = () => [
  activeTab.value,
  ...Object.entries(open).flatMap(([name, isOpen]) => (isOpen ? name : [])),
]

test.each([
  ['coinquill://budget', 'detail', 'budget'],
  [' coinquill://budget?modal=keypad ', 'detail', 'budget'],
  ['?modal=budget', 'detail', 'budget'],
  ['https:/budget?action=open_budget', 'detail', 'budget'],
  ['coinquill://asset', 'asset'],
  ['?view=chart', 'chart'],
  ['?modal=account_settings', 'detail', 'accountSettings'],
  ['coinquill://nowhere?view=mine', 'mine'],
  // These leave everything as it is.
  ['', 'detail', 'review'],
  ['budget', 'detail', 'review'],
  ['coinquill://nowhere', 'detail', 'review'],
  ['coinquill://toString', 'detail', 'review'],
  ['javascript:alert(1)', 'detail', 'review'],
])('%s shows %s %s', (url, ...screens) => {
  openActionUrl(url)
  expect(shown()).toEqual(screens)
  expect(tabHistory.value).toEqual(['detail'])
  expect(openWindow).not.toHaveBeenCalled()
})

test.each([
  ['coinquill://record?type=INCOME&category=%E5%B7%A5%E8%B5%84', 'INCOME', '工资'],
  ['coinquill://quick_record?type=TRANSFER', 'EXPENSE', ''],
  ['?modal=keypad&category=a?b', 'EXPENSE', 'a?b'],
])('%s begins a record of type %s and category "%s"', (url, type, category) => {
  openActionUrl(url)
  expect(details.keypad).toMatchObject({ initialType: type, initialCategory: category })
})

test('an address outside opens on its own, and learns nothing of this page', () => {
  openActionUrl('https://example.test/?view=chart')
  expect(openWindow).toHaveBeenCalledExactlyOnceWith(
    'https://example.test/?view=chart',
    '_blank',
    'noopener,noreferrer',
  )
  expect(shown()).toEqual(['detail', 'review'])
})
