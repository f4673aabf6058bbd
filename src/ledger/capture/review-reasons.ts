/** Why a payment waits for a person, in words for them. */
// prettier-ignore
export const captureReviewReasons = {
  simulation: '这是手动生成的体验示例，不是真实扣费；无需记账时请忽略',
  passive_debit: '这是自动扣费，请核对用途和金额后确认入账',
  payment_flow_unknown: '尚不能确认是本次主动付款，请核对后确认入账',
  user_confirmation: '按当前模式，确认后再入账',
  listener_recovered: '监听恢复后找回的通知，请核对是否已经记过',
  possible_duplicate: '附近有同金额账目，请核对是否为已手动补记或同一笔扣费',
  legacy_observation: '旧版采集结果缺少完整交易凭证，请逐笔核对',
  historical: '这是一条历史扣费记录，请核对日期和是否已记账',
  metadata_missing: '需要先选择分类和支付账户',
  uncertain_payment: '交易信息不完整，请核对单笔金额、收支方向和支付账户',
  missing_receipt: '未识别到单号，请核对后确认入账',
  missing_merchant: '未识别到商户名称，请核对后确认入账',
  missing_payment_time: '未识别到付款时间，请核对真实扣款日期后确认',
  partial_payment_time: '付款时间不完整，请核对日期和时间后确认',
  unbound_payment_time: '无法确认时间属于这笔付款，请核对交易详情',
  unconfirmed_status: '未确认支付已成功，请核对实际扣款结果',
  unbound_amount: '无法确认此金额为本笔实付金额，请核对交易详情',
  multiple_amounts: '页面包含多个金额，请核对本笔实际支付金额',
  conflicting_direction: '识别到不一致的收支方向，请核对是付款、收款还是退款',
  transfer_direction: '转账方向尚未明确，请核对是转出还是转入',
  invalid_payment_time: '付款时间格式异常，请核对交易日期后确认',
  future_payment: '付款时间晚于当前时间，请核对手机时间与交易日期',
  screen_incomplete: '支付页面信息不完整，请打开完整交易详情核对',
  historical_payment: '动账时间较早，请核对是否已记录',
  delayed_notification: '通知稍有延迟，请核对是否已记账',
  bank_debit_unclassified: '银行卡通知只说明支出，未说明消费、转账或还款用途，请核对后选择分类',
  bank_credit_unclassified: '银行卡通知说明收到款项，请核对来源后确认入账，不自动推测为工资或其他收入',
  missing_active_evidence: '未取得本次主动付款的操作证据，请核对后确认入账',
  possible_repeated_result: '相同付款结果可能已经记录，请核对是否为新的一笔付款',
  linkage_ambiguous: '附近出现多条同额付款或通知，已取消自动归并，请逐条核对，已有账目不会重复创建',
  historical_view: '这是历史账单页面，不会自动入账，请核对是否已经记录',
  bank_year_boundary: '银行卡通知未写年份且跨年，请核对交易日期后确认',
  bank_future_time: '银行卡通知中的时间晚于当前时间，请核对真实交易日期',
}

/** Newer shells may name reasons that this page has not heard of. */
export function captureReviewReasonText(code: unknown): string {
  const isKnown = typeof code === 'string' && Object.hasOwn(captureReviewReasons, code)
  return captureReviewReasons[isKnown ? (code as keyof typeof captureReviewReasons) : 'uncertain_payment']
}
