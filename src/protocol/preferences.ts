import { Type, type Static, type TSchema } from 'typebox'
import { Flag, nullable } from './fields'

const Words = Type.String({ maxLength: 200 })

/** Null takes a choice back. */
const choice = <Kind extends TSchema>(kind: Kind) => Type.Optional(nullable(kind))

/** What a person has chosen, for a book or for themselves. A change names only what it changes. */
export type UserPreferences = Static<typeof UserPreferences>
export const UserPreferences = Type.Object(
  {
    theme_color: choice(Words),
    /** `default` and `purple` mean that none was chosen. */
    skin_theme: choice(Words),
    sound_enabled: choice(Flag),
    haptic_enabled: choice(Flag),
    fast_record_mode: choice(Flag),
    hide_amount: choice(Flag),
    enable_account_selection: choice(Flag),
    default_trans_type: choice(Type.Enum(['EXPENSE', 'INCOME'])),
    default_expense_account_id: choice(Words),
    default_expense_account_name: choice(Words),
    default_income_account_id: choice(Words),
    /** 不关联账户 means none. */
    default_income_account_name: choice(Words),
    /** A list of ids, or the JSON text of one. */
    hidden_account_ids: choice(Type.Union([Words, Type.Array(Words)])),
    month_start_day: choice(Type.Integer({ minimum: 1, maximum: 31 })),
    budget_monthly: choice(Type.Number({ minimum: 0 })),
    budget_currency: choice(Words),
    /** The badges that are worn, as JSON text. Who changes them names the revision that they replace. */
    equipped_badge_slots: Type.Optional(Words),
    /** Rises with every change; only the server writes it. */
    equipped_badge_revision: Type.Optional(Type.Integer({ minimum: 0 })),
    expected_badge_revision: Type.Optional(Type.Integer({ minimum: 0 })),
  },
  { additionalProperties: false, otherwise: '设置内容无效' },
)

export type SkinChoice = Static<typeof SkinChoice>
export const SkinChoice = Type.Object({
  skin_theme: Type.String({ maxLength: 200, otherwise: '请选择装扮' }),
})
