// Records in the old form: some sound ones, and one for each reason why a record stays where it is. The journey and the unit tests take the same.

interface OldItem {
  /** What becomes of it, once somebody has said which account `wallet_02` is. */
  status: 'READY' | 'EXISTS' | 'REVIEW' | 'REJECTED'
  reason: string
  /** Copies of the record, each from another list. */
  copies: object[]
  /** Changes that were never sent. */
  changes: object[]
}

const READY = '云端未存在且引用有效；确认后先保存本机，再按正常队列同步'

const old = (id: string, fields: object = {}) => ({
  id,
  book_id: 'default',
  type: 'EXPENSE',
  amount: '28.00',
  currency: 'CNY',
  trans_date: '2025-08-02',
  trans_time: '12:30:00',
  notes: '小禾的蜡笔',
  ...fields,
})

const change = (action: string, payload: object, fields = {}) => ({
  action,
  entity_type: 'transaction',
  payload,
  ...fields,
})

const kept = (reason: string, copies: object[], changes: object[] = []): OldItem => ({
  status: 'REVIEW',
  reason,
  copies,
  changes,
})
const refused = (reason: string, id: string, fields: object): OldItem => ({
  ...kept(reason, [old(id, fields)]),
  status: 'REJECTED',
})
const sound = (copies: object[], changes: object[] = []): OldItem => ({
  status: 'READY',
  reason: READY,
  copies,
  changes,
})

export const OLD_ITEMS: OldItem[] = [
  sound([old('crayons', { account_id: 'wallet_02' })]),
  sound([
    old('market', {
      account_id: 'wallet_02',
      amount: 64.5,
      trans_date: '2025-08-03',
      notes: '菜市场买菜',
      tag: '一家人',
    }),
  ]),
  sound([
    old('books', {
      type: 'INCOME',
      amount: undefined,
      amount_minor: 4200,
      trans_date: '2025-08-09',
      notes: '卖旧书',
    }),
  ]),
  // It lies both under the id and under the phone number of its user.
  sound([old('cake', { notes: '奶奶的生日蛋糕' }), old('cake', { notes: '奶奶的生日蛋糕' })]),
  sound([], [change('CREATE', old('ferry', { notes: '船票', trans_time: undefined }))]),
  sound(
    [old('power', { notes: '八月电费' })],
    [change('create', { id: 'power', notes: '八月电费' }, { book_id: 'default' })],
  ),

  kept('相同流水编号有多份不同镜像，请先核对原始备份', [
    old('two-tales'),
    old('two-tales', { amount: '82.00' }),
  ]),
  kept(
    '账户调账与其他业务需先人工对账',
    [],
    [change('CREATE', old('balance'), { entity_type: 'account_adjust' })],
  ),
  kept('旧队列操作类型不受支持', [], [change('MERGE', old('merged'))]),
  kept(
    '同一流水有多个旧操作，需先核对执行顺序，不能自动压缩',
    [],
    [change('CREATE', old('twice')), change('UPDATE', old('twice'))],
  ),
  kept('转账/结清需核验批次与双腿，不按普通收支恢复', [
    old('moved', { type: 'TRANSFER', batch_id: 'batch' }),
  ]),
  kept('转账、调账或其他业务需先对账，不能按普通收支回放', [old('strange', { type: 'ADJUST' })]),
  kept('来源币种与目标账本不同，请另选账本，不能自动换汇', [old('abroad', { currency: 'JPY' })]),
  kept('分类不属于目标账本，请明确选择映射', [old('pencils', { category_id: 'cat_27' })]),
  kept('标签需为 1–50 个字符，不能包含控制字符', [old('endless-tag', { tag: '长'.repeat(51) })]),
  kept(
    '离线队列与本机旧镜像有差异，请先核对，不能猜测最终意图',
    [old('changed')],
    [change('CREATE', old('changed', { amount: '30.00' }))],
  ),
  kept('旧删除指令需在冲突审核中确认，不自动回放删除', [old('removed', { is_deleted: '1' })]),
  kept('旧修改目标不在云端，不能自动当成新增', [], [change('UPDATE', old('edited'))]),

  refused('缺少有效流水编号，不能猜测关联关系', 'nameless', { id: '没有编号' }),
  refused('金额无效', 'no-amount', { amount: null }),
  refused('金额须为正数十进制，不接受指数或特殊值', 'exponent', { amount: '1e3' }),
  refused('金额精度超过目标币种，请人工核对', 'too-exact', { amount: '12.345' }),
  refused('金额超出安全范围', 'nothing', { amount: '0' }),
  refused('整数金额与显示金额不一致，需人工核对', 'two-amounts', { amount: '12.30', amount_minor: 1234 }),
  refused('记账日期无效', 'no-such-day', { trans_date: '2025-06-31' }),
  refused('记账时间无效', 'half-a-time', { trans_time: '12:30' }),
  refused('账户标识无效', 'odd-account', { account_id: '钱包' }),
  refused('备注 无效或过长，需人工核对', 'odd-notes', { notes: 12 }),
]

/** Every third item, for one of three places. */
const share = <Item>(list: Item[], place: number) => list.filter((_, index) => index % 3 === place)

/** Where old data lies for a user: under their id, under their phone number, and in the database of the whole device. */
export function oldDataOf(user: { id: string; phone: string }, items = OLD_ITEMS) {
  const copies = items.flatMap((item) => item.copies)
  const changes = items.flatMap((item) => item.changes)
  return {
    lists: {
      [`cq_local_tx_cache_${user.id}`]: share(copies, 0),
      [`cq_offline_outbox_${user.id}`]: share(changes, 0),
      [`cq_local_tx_cache_${user.phone}`]: share(copies, 1),
      [`cq_offline_outbox_${user.phone}`]: share(changes, 1),
    },
    stores: { transactions: share(copies, 2), outbox: share(changes, 2) },
  }
}

/** Runs in the page, so it stands on nothing else. */
export function plantOldData({ lists, stores }: ReturnType<typeof oldDataOf>): Promise<void> {
  for (const [key, list] of Object.entries(lists)) localStorage.setItem(key, JSON.stringify(list))
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('CoinQuillLocalDB', 1)
    request.onerror = () => reject(request.error)
    request.onupgradeneeded = () => {
      for (const [name, items] of Object.entries(stores)) {
        const store = request.result.createObjectStore(name, { autoIncrement: true })
        for (const item of items) store.add(item)
      }
    }
    request.onsuccess = () => {
      request.result.close()
      resolve()
    }
  })
}

/** The same as a file. */
export const oldDataFile = (items = OLD_ITEMS) =>
  JSON.stringify({
    app: 'Coin-Quill 旧版',
    scoped: {
      transactions: items.flatMap((item) => item.copies),
      outbox: items.flatMap((item) => item.changes),
    },
  })
