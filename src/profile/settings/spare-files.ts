/*
 * Adds up the two kinds of spare files and words a byte count: 1536 gives `1.50 KB`.
 */
import type { SpareFiles } from '@/platform/page-worker'

export const sumOf = ({ releases, pictures }: SpareFiles) => releases + pictures

export const sizeText = (bytes: number) =>
  bytes < 2 ** 20 ? `${(bytes / 2 ** 10).toFixed(2)} KB` : `${(bytes / 2 ** 20).toFixed(1)} MB`
