import { Failure } from '@/base/failure'
import { fetchAiJob } from '@/link/assistant/drafts'
import type { AiJob, AiJobState } from '@/protocol/ai-drafts'
import type { Current } from '@/ui/use-deed'

const BETWEEN_READS = 1_000

interface Flow {
  mostReads: number
  /** A job may say that it is done before its result can be asked for. */
  hasResult?: (job: AiJob) => boolean
  onState?: (state: AiJobState) => void
  /** What the person reads when it came to nothing, and when it takes too long. */
  failed: string
  tooLong: string
}

/** Looks once a second how a job stands, until it is done. */
export async function pollAiJob(id: string, current: Current, flow: Flow): Promise<AiJob> {
  const { hasResult = () => true, onState, failed, tooLong } = flow
  for (let reads = 0; reads < flow.mostReads; reads++) {
    if (reads) await current(pause())
    const job = await current(fetchAiJob(id))
    onState?.(job.state)
    if (job.state === 'SUCCEEDED' && hasResult(job)) return job
    if (['FAILED', 'CANCELLED', 'SUPERSEDED'].includes(job.state)) throw new Failure(job.error_code || failed)
  }
  throw new Failure(tooLong)
}

const pause = () => new Promise((resolve) => setTimeout(resolve, BETWEEN_READS))
