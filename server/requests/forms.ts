import multipart from '@fastify/multipart'
import { errorCodes, type FastifyError, type FastifyRequest } from 'fastify'
import { Refusal } from './refusal'
import type { App } from './serve'

declare module 'fastify' {
  interface FastifyContextConfig {
    form?: FormRules
  }
}

const MOST_PARTS = 20
/** All files together. Ten pictures of a receipt fit in. */
const LARGEST_FORM = 100 * 2 ** 20

export interface FormRules {
  largestFile: number
  /** What the person hears of a larger one. */
  otherwise: string
}

/** What a form has brought, by the names of its fields. */
export interface Form {
  texts: Record<string, string>
  files: Record<string, Buffer[]>
}

/** Those routes of `scope` that say `form` get one for their body, and nothing else. No other route reads any. */
export function acceptForms(scope: App) {
  scope.register(multipart, { limits: { parts: MOST_PARTS }, throwFileSizeLimit: false })
  scope.addHook('preValidation', async (request) => {
    const { form } = request.routeOptions.config
    if (request.isMultipart() !== Boolean(form)) throw new errorCodes.FST_ERR_CTP_INVALID_MEDIA_TYPE()
    if (!form) return
    try {
      request.body = await readForm(request, form)
    } catch (error) {
      // What is still on its way is thrown away unread.
      request.raw.unpipe().resume()
      const fault = error as FastifyError
      // A garbled form is its sender's mistake.
      fault.statusCode ??= 400
      throw fault
    }
  })
}

async function readForm(request: FastifyRequest, { largestFile, otherwise }: FormRules): Promise<Form> {
  const form: Form = { texts: {}, files: {} }
  let size = 0
  for await (const part of request.parts({ limits: { fileSize: largestFile } })) {
    if (part.type === 'field') {
      form.texts[part.fieldname] = String(part.value)
      continue
    }
    const content = await part.toBuffer()
    if (part.file.truncated) throw new Refusal(413, otherwise)
    size += content.length
    if (size > LARGEST_FORM) throw new errorCodes.FST_ERR_CTP_BODY_TOO_LARGE()
    ;(form.files[part.fieldname] ??= []).push(content)
  }
  return form
}
