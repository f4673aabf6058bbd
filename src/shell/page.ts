import { showAppAlert } from '@/ui/dialogs/dialogs'

/** A plain `alert` shows in the application's own dialog, and the code after it goes on at once. */
export function replaceBrowserAlert() {
  window.alert = (message?: unknown) => void showAppAlert(String(message ?? ''), '系统提示', '✨')
}

export function lockPortrait() {
  const orientation = screen.orientation as ScreenOrientation & { lock?(to: string): Promise<void> }
  try {
    orientation?.lock?.('portrait').catch(() => {})
  } catch {
    // Most browsers allow it to installed applications only.
  }
}
