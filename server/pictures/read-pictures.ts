import { createRequire } from 'node:module'
import { dirname } from 'node:path'
import type { Worker as Thread } from 'node:worker_threads'
import { Failure } from '@/base/failure'
import { MOST_POINTS } from '@/base/picture-type'
import { createTurns } from '../requests/in-turns'
import type { App } from '../requests/serve'
import { tellOrientation } from './orientation'
import { pictureArea } from './picture-area'
import { piecesIn, withoutDirt, type Piece } from './pieces'

/** On photos shadows lie, so that each place is judged by what is around it. */
const PAPER = { tessedit_pageseg_mode: '6', thresholding_method: '2', thresholding_kfactor: '0.34' }
/** Whoever expects nothing else takes no figure for a letter. */
const FIGURES = { tessedit_pageseg_mode: '6', tessedit_char_whitelist: '0123456789.,+-' }

const WRITINGS = {
  /** Receipts have lines. */
  lines: PAPER,
  /** The column of their amounts. */
  prices: { ...PAPER, ...FIGURES },
  /** In the lists of apps icons stand beside the text, and each piece is looked for by itself. */
  scattered: { tessedit_pageseg_mode: '11', thresholding_method: '0' },
  /** Beside black, a pale grey passes for paper in them. */
  pale: { tessedit_pageseg_mode: '11', thresholding_method: '2', thresholding_kfactor: '0.1' },
  /** The column of their amounts. */
  figures: { ...FIGURES, thresholding_method: '0' },
  /** The same for light figures on a dark ground, whose edges pass for dirt. Signs are lost. */
  lightFigures: { ...FIGURES, thresholding_method: '0', textord_heavy_nr: '1' },
}
export type Writing = keyof typeof WRITINGS

/** A part of a picture, in pixels. */
export interface Area {
  left: number
  top: number
  width: number
  height: number
}

const IDLE = 30_000
/** For each picture. */
const PATIENCE = 2 * 60_000
const UNREADABLE = '有一张图片打不开或太大，请换一张再试'
const WORDS = createRequire(import.meta.url).resolve(
  '@tesseract.js-data/chi_sim/4.0.0_best_int/chi_sim.traineddata.gz',
)

/** Reads the texts in a picture, or in a part of it. */
export type Look = (writing: Writing, area?: Area) => Promise<Piece[][]>

/** Reads a picture of its `owner` in as many looks as it takes, for as long as anybody waits for it. */
export type ReadPicture = <Read>(
  picture: Buffer,
  cancelled: AbortSignal,
  read: (look: Look) => Promise<Read>,
  owner: string,
) => Promise<Read>

/**
 * Reads the texts in pictures, here on this computer, one picture after the other: it takes a whole core and some 400 MB, for
 * the largest ones 800, which are given back as soon as nobody needs them.
 */
export function createPictureReader(app: App): ReadPicture {
  let reader: ReturnType<typeof openReader> | undefined
  const inTurn = createTurns()
  let idle: NodeJS.Timeout | undefined
  app.addHook('onClose', close)

  async function close() {
    clearTimeout(idle)
    const opened = reader
    reader = undefined
    await opened?.then(({ terminate }) => terminate()).catch(() => {})
  }

  async function readNext<Read>(
    picture: Buffer,
    cancelled: AbortSignal,
    read: (look: Look) => Promise<Read>,
  ): Promise<Read> {
    cancelled.throwIfAborted()
    const area = pictureArea(picture)
    if (!area) throw new Failure(UNREADABLE)
    if (area > MOST_POINTS) throw new Failure('有一张图片太大，请截小一点再试')
    clearTimeout(idle)
    const late = AbortSignal.timeout(PATIENCE)
    const end = AbortSignal.any([cancelled, late])
    const upright = tellOrientation(picture)
    const look: Look = async (...wanted) => {
      try {
        end.throwIfAborted()
        const { recognize } = await (reader ??= openReader())
        return await recognize(upright, ...wanted)
      } catch (error) {
        // After a broken picture the next one may be read wrongly.
        await close()
        throw new Failure(late.aborted ? '有一张图片太久没有读完，请截小一点再试' : UNREADABLE, {
          cause: error,
        })
      }
    }
    // Nothing else stops the thread amid a look.
    end.addEventListener('abort', close)
    try {
      return await read(look)
    } finally {
      end.removeEventListener('abort', close)
      idle = setTimeout(close, IDLE).unref()
    }
  }

  // Of each person one picture waits among those of the others.
  return (picture, cancelled, read, owner) =>
    inTurn(owner, () => inTurn('everybody', () => readNext(picture, cancelled, read)))
}

async function openReader() {
  const { default: tesseract } = await import('tesseract.js')
  let thread: Thread
  // Nobody else listens to the thread, and what it dies of would end the server.
  const dying = new Promise<never>((_, reject) => {
    process.once('worker', (started: Thread) => {
      thread = started
      thread.on('error', reject)
      thread.on('exit', () => reject(new Error('The thread that reads pictures has ended')))
    })
  })
  dying.catch(() => {})
  const opening = tesseract.createWorker('chi_sim', tesseract.OEM.LSTM_ONLY, {
    langPath: dirname(WORDS),
    cacheMethod: 'none',
    // Without it one broken picture ends the server. The failed call tells of it, too.
    errorHandler: () => {},
  })
  const worker = await Promise.race([opening, dying])

  async function recognize(picture: Buffer, writing: Writing, rectangle?: Area) {
    const parameters: object = WRITINGS[writing]
    await worker.setParameters({
      tessedit_char_whitelist: '',
      textord_heavy_nr: '0',
      ...parameters,
      // Screenshots say a lower one, and then the first figure of a line passes for dirt: 12月 becomes 2月.
      user_defined_dpi: '300',
      debug_file: '/dev/null',
    })
    const isPhoto = writing === 'lines' || writing === 'prices'
    // Nobody holds a phone quite straight.
    const options = { rectangle, rotateAuto: isPhoto }
    const { data } = await worker.recognize(picture, options, { blocks: true, text: false })
    return (data.blocks ?? [])
      .flatMap(({ paragraphs }) => paragraphs)
      .flatMap(({ lines }) => lines.map((line) => piecesIn(isPhoto ? withoutDirt(line) : line)))
  }

  return {
    // Not by the worker: whatever it is asked for after that would end the server.
    terminate: () => thread.terminate(),
    recognize: (...wanted: Parameters<typeof recognize>) => Promise.race([recognize(...wanted), dying]),
  }
}
