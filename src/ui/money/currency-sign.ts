export { currencySign, withCurrencySign } from '@/ledger/money-text'
