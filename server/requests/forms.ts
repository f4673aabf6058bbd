import { mkdirSync } from 'node:fs'
import multipart, { type MultipartFields } from '@fastify/multipart'
import { errorCodes, type FastifyError, type FastifyRequest } from 'fastify'
import { MOST_AT_ONCE } from './memory'
import { Refusal } from './refusal'
import type { App } from './serve'

declare module 'fastify' {
  interface FastifyContextConfig {
    form?: FormRules
  }
}

const MOST_PARTS = 20
/** A browser sends each end of a line as two characters. */
const LONGEST_TEXT = 2 * 2 ** 20

export interface FormRules {
  largestFile: number
  /** What the person hears of a larger one. */
  otherwise: string
  /** For files that are too large for the memory: they are written there as they come, and go with the request. */
  folder?: string
  /** How long all of it may take to arrive, in ms, if it is more than usual. */
  patience?: number
}

/** What a form has brought, by the names of its fields. */
export interface Form {
  texts: Record<string, string>
  files: Record<string, Buffer[]>
  /** Where the files lie that were written to a folder. */
  paths: Record<string, string>
}

/** Those routes of `scope` that say `form` get one for their body, and nothing else. No other route reads any. */
export function acceptForms(scope: App) {
  scope.register(multipart, { limits: { parts: MOST_PARTS }, throwFileSizeLimit: false })
  scope.addHook('preValidation', async (request) => {
    const { form } = request.routeOptions.config
    if (request.isMultipart() !== Boolean(form)) throw new errorCodes.FST_ERR_CTP_INVALID_MEDIA_TYPE()
    if (!form) return
    try {
      request.body = await (form.folder ? saveForm(request, form) : readForm(request, form))
    } catch (error) {
      // What is still on its way is thrown away unread.
      request.raw.unpipe().resume()
      const fault = error as FastifyError
      // A garbled form is its sender's mistake, a full disk is not.
      if (fault.code !== 'ENOSPC') fault.statusCode ??= 400
      throw fault
    }
  })
}

async function readForm(request: FastifyRequest, { largestFile, otherwise }: FormRules): Promise<Form> {
  const form: Form = { texts: {}, files: {}, paths: {} }
  let size = 0
  for await (const part of request.parts({ limits: { fileSize: largestFile } })) {
    if (part.type === 'field') {
      form.texts[part.fieldname] = String(part.value)
      continue
    }
    const content = await part.toBuffer()
    if (part.file.truncated) throw new Refusal(413, otherwise)
    size += content.length
    if (size > MOST_AT_ONCE) throw new errorCodes.FST_ERR_CTP_BODY_TOO_LARGE()
    ;(form.files[part.fieldname] ??= []).push(content)
  }
  return form
}

async function saveForm(
  request: FastifyRequest,
  { largestFile, otherwise, folder }: FormRules,
): Promise<Form> {
  const form: Form = { texts: {}, files: {}, paths: {} }
  const limits = { fileSize: largestFile, fieldSize: LONGEST_TEXT }
  mkdirSync(folder!, { recursive: true })
  const { files, values } = await request.saveRequestFiles({ tmpdir: folder, limits })
  for (const { fieldname, file, filepath } of files) {
    if (file.truncated) throw new Refusal(413, otherwise)
    form.paths[fieldname] = filepath
  }
  for (const [name, field] of Object.entries(values as MultipartFields)) {
    if (field && 'value' in field) form.texts[name] = String(field.value)
  }
  return form
}
