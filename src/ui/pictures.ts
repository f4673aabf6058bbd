import { androidBridge, askShell } from '@/platform/bridges'
import { saveFile } from './save-file'

// What people do with a picture that the application has drawn: they keep it, copy it or send it to somebody.

export interface Picture {
  file: File
  /** The same as a data address: the form that the shells take, and that a long press can save. */
  address: string
}

export async function makePicture(content: Blob, fileName: string): Promise<Picture> {
  const file = new File([content], fileName, { type: 'image/png' })
  return { file, address: await readAddress(file) }
}

function readAddress(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

/** Into the phone's gallery, or else into the browser's downloads. Tells where it is, if the person took it. */
export async function savePicture({ file, address }: Picture): Promise<'gallery' | 'downloads' | undefined> {
  const isInGallery = askShell(() => {
    const shell = androidBridge()
    shell?.saveImageToGallery?.(address, file.name)
    return Boolean(shell?.saveImageToGallery)
  }, '保存到相册失败，改为下载:')
  if (isInGallery) return 'gallery'
  return (await saveFile(file.name, file)) ? 'downloads' : undefined
}

/** Hands a text to another application, through the phone's shell and with a picture if there is one. */
export function isTakenByShell(channel: string, text: string, picture?: Picture): boolean {
  const address = picture?.address ?? ''
  const isTaken = askShell(() => {
    const shell = androidBridge()
    if (shell?.shareImageToChannel) shell.shareImageToChannel(channel, text, address)
    else if (shell?.shareTextOrImage) shell.shareTextOrImage(text, address)
    else return false
    return true
  }, '原生分享失败，改用浏览器:')
  return Boolean(isTaken)
}

/** Through the browser's own share sheet. */
export async function sharePicture({ file }: Picture, title: string, text: string): Promise<boolean> {
  try {
    const content = { title, text, files: [file] }
    if (!navigator.canShare?.(content)) return false
    await navigator.share(content)
    return true
  } catch {
    // Whoever closes the share sheet has changed their mind.
    return false
  }
}

export const canCopyPictures = () =>
  typeof ClipboardItem !== 'undefined' && Boolean(navigator.clipboard?.write)

/** Safari copies only in the moment of the tap: a picture that is still being drawn follows. */
export async function copyPicture(picture: Blob | Promise<Blob>): Promise<boolean> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
    return true
  } catch {
    return false
  }
}
