/** The next design's settings window. */
export const settingsModalState = reactive({
  open: false,
  section: 'appearance',
  /** Where the opener stands: the window grows from there. */
  from: null as DOMRect | null,
  /** The opener named a section. */
  asked: false,
  /** Written by the window itself. */
  picked: null as string | null,
})

export function openSettingsModal(opener?: Element | null, section?: string): void {
  Object.assign(settingsModalState, {
    open: true,
    from: opener?.getBoundingClientRect() ?? null,
    asked: section !== undefined,
    section: section ?? settingsModalState.section,
  })
}

export function closeSettingsModal(): void {
  settingsModalState.open = false
}
