import type { Component } from 'vue'
import ReceiptReview from './receipt/ReceiptReview.vue'
import ScreenshotImport from './screenshot/ScreenshotImport.vue'
import TextDrafts from './text/TextDrafts.vue'

/** Where drafts come from that are to become records, or what the month tells. */
export type ReviewMode = 'text' | 'receipt' | 'screenshot' | 'insights'

interface ModeRow {
  title: string
  /** Gets the `review` that all modes share, with the pictures to begin with. */
  screen: Component
}

/** What drafts can be made of. A mode without a row shows as `text`. */
export const MODES: Partial<Record<ReviewMode, ModeRow>> & { text: ModeRow } = {
  text: { title: 'AI 智能记账与财务验单', screen: TextDrafts },
  receipt: { title: 'AI 小票智能识别与验单', screen: ReceiptReview },
  screenshot: { title: 'AI 账单截图批量导入', screen: ScreenshotImport },
}
