import { createDisposables } from '@/platform/disposables'
import { leaveBookHere } from './books/left-book'
import { takeUpLogin } from './login/credentials'
import { lockPrivileges } from './login/privileges'
import { keepMonth } from './records/kept-month'
import { setBookLeftHandler } from './requests/request'

/** Lets the parts of the link hear of each other, and of what happens to the page. The result ends it. */
export function installLink(): () => void {
  setBookLeftHandler(leaveBookHere)
  const { on, dispose } = createDisposables()
  on(window, 'cq:app-locked', lockPrivileges)
  on(window, 'storage', ({ key }: StorageEvent) => key === 'cq_token' && takeUpLogin())
  on(document, 'visibilitychange', () => document.visibilityState === 'hidden' && keepMonth())
  return dispose
}
