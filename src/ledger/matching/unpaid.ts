const UNPAID = /交易关闭|已关闭|已取消|已撤销|(?:支付|付款|交易)失败|未支付|待付款|待支付|等待付款/

/** Whether the state of a trade says that no money was moved. */
export const isUnpaid = (state: string) => UNPAID.test(state)
