/** What opens over the page of the automatic capture. `guide` shows the diagnostics where they help against sleep. */
export type CapturePage = 'engines' | 'channels' | 'rules' | 'diagnostics' | 'guide' | 'missed'
