import type { LocalAttachment, StoreRecords } from '@/storage/store/schema'

// The file that carries a whole ledger. It can be read anywhere, without a login and without the server.

export const RECOVERY_FORMAT = 'coin-quill-offline-recovery'

/** The largest file, plain or encrypted. */
export const MAX_RECOVERY_BYTES = 256 * 1024 * 1024

export interface RecoveryPackage extends PackageHead {
  data: PackageData
  sidecars: Sidecar[]
  manifest: PackageManifest
  /** The digest is the name of the package everywhere else. */
  integrity: { algorithm: 'SHA-256'; digest: string }
}

export interface PackageHead {
  format: typeof RECOVERY_FORMAT
  schema_version: 1
  /** Belongs to the format, and stays when the database gets another version: older packages must be readable for ever. */
  database_version: 7
  app: string
  version: string
  exported_at: string
  /** Whose ledger it is. */
  user_key: string
}

/** Each section holds the records of one store, as they lie there. Older packages lack what was added since. */
export type PackageData = Sections<FirstSection> & Partial<Sections<Exclude<Section, FirstSection>>>

type Sections<Name extends Section> = { [Each in Name]: SectionRecords[Each][] }

export interface SectionRecords extends Omit<StoreRecords, 'outbox' | 'local_attachments'> {
  outbox_events: StoreRecords['outbox']
  local_attachments: PackedAttachment
}

export type Section = keyof SectionRecords

export interface PackedAttachment extends Omit<LocalAttachment, 'blob'> {
  data_url: string
}

/** A setting that the device keeps beside the ledger. */
export interface Sidecar {
  key: string
  value: string
}

export interface PackageManifest {
  counts: Record<Section, number>
  attachments: { book_id: string; digest: string; bytes: number; sha256: string }[]
  /** Pictures that records name and the package does not hold. */
  unavailable_images: ImageReference[]
}

export interface ImageReference {
  book_id: string
  source: string
}

/** A package on its way out. Its text may be larger than what a page likes to hold in memory. */
export interface PackageFile {
  exported_at: string
  text: Blob
}

/** What makes a record of a section unique, in the order in which sections are checked and counted. */
export const SECTION_KEYS: Record<Section, string[]> = {
  transactions: ['book_id', 'id'],
  outbox_events: ['sync_id'],
  meta: ['key'],
  conflicts: ['id'],
  remote_entities: ['book_id', 'entity_type', 'entity_id'],
  recovery_archive: ['id'],
  bootstrap_rows: ['book_id', 'snapshot_id', 'id'],
  projection_rows: ['book_id', 'snapshot_id', 'id'],
  local_attachments: ['book_id', 'digest'],
}

export const SECTIONS = Object.keys(SECTION_KEYS) as Section[]

/** What every package has, the oldest too. Nothing is ever added here. */
export const FIRST_SECTIONS = [
  'transactions',
  'outbox_events',
  'meta',
  'conflicts',
  'remote_entities',
  'recovery_archive',
  'bootstrap_rows',
  'projection_rows',
  'local_attachments',
] as const satisfies Section[]

type FirstSection = (typeof FIRST_SECTIONS)[number]
