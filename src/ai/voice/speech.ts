/** What browsers listen with. Some have it under a name of their own, and some not at all. */
export interface SpeechRecogniser extends EventTarget {
  lang: string
  continuous: boolean
  interimResults: boolean
  start(): void
  stop(): void
}

type Recognisers = Partial<
  Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => SpeechRecogniser>
>

export function findSpeechRecogniser() {
  const { SpeechRecognition, webkitSpeechRecognition } = window as Recognisers
  return SpeechRecognition ?? webkitSpeechRecognition
}

/** The words that are settled since the last event. */
export const settledWords = ({ results, resultIndex }: SpeechRecognitionEvent) =>
  Array.from(results)
    .slice(resultIndex)
    .map((result) => (result.isFinal ? result[0]!.transcript : ''))
    .join('')
