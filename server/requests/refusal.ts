import { Failure } from '@/base/failure'

/** A request that is not granted. The message is shown to the person as it stands. */
export class Refusal extends Failure {
  constructor(
    readonly status: number,
    message: string,
    /** A code besides, where the device has to do something about it. */
    readonly detail: string | { code: string; message: string; book_id?: string } = message,
  ) {
    super(message)
  }
}
