import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { decodeCsv } from '@/base/csv'
import { Failure } from '@/base/failure'
import { sha256 } from '@/base/sha256'
import { finishInSlices, nextTurn } from '@/base/slices'
import { takeFiles } from '@/ui/take-files'
import { useDeed } from '@/ui/use-deed'
import { LARGEST_FILE, parseStatementCsv, type Delimiter, type StatementTable } from './statement'

export interface Statement {
  /** The file, and a fingerprint of what stands in it. */
  source: { name: string; sha256: string }
  table: StatementTable
}

/** The bank's file. It is read anew when it is said to be divided otherwise. */
export function useStatement() {
  const file = shallowRef<File>()
  const delimiter = ref<Delimiter>(',')
  const statement = shallowRef<Statement>()
  const { busy: reading, failure, attempt, giveUp } = useDeed({ inPlace: true })
  onScopeDispose(giveUp)

  function choose(event: Event) {
    const [chosen] = takeFiles(event)
    if (chosen) file.value = chosen
  }

  function read() {
    giveUp()
    statement.value = undefined
    return attempt('读取失败', async (current) => {
      const { name, size } = file.value!
      if (size > LARGEST_FILE) throw new Failure('文件超过5MiB，请拆分后核对')
      const text = decodeCsv(await current(file.value!.arrayBuffer()))
      const parsing = parseStatementCsv(text, delimiter.value)
      const table = await current(finishInSlices(parsing, () => current(nextTurn())))
      const digest = await current(sha256(new TextEncoder().encode(text)))
      statement.value = { source: { name, sha256: digest }, table }
    })
  }
  watch(file, read)
  watch(delimiter, () => file.value && read())

  return { file, delimiter, statement, reading, failure, choose }
}
