const DISPLAY_NAMES = new Map(Object.entries({
  generate_image: 'image_generation',
  generate_video: 'video_generation',
  request_video: 'video_request',
  web_search: 'internet_search',
  get_current_weather: 'weather_info',
  get_currency_info: 'exchange_rate',
  execute_python: 'code_execution',
  read_table_schema: 'read_table',
}))

const MEDIA_KINDS = new Map<string, 'image' | 'video'>([['image_generation', 'image'], ['video_generation', 'video'], ['video_request', 'video']])
const HIDDEN = new Set(['stop_turn', 'ext_flag_chat'])
const WITH_DOCUMENTS = new Set(['code_execution', 'share_file', 'run_command'])

/** The name that the feed knows a tool by. */
export function toolDisplayName(name: string): string {
  return DISPLAY_NAMES.get(name) ?? name
}

export function isHiddenTool(name: string): boolean {
  return HIDDEN.has(name)
}

// The functions below take a display name.

/** What a media tool makes. */
export function toolMediaKind(displayName: string): 'image' | 'video' | undefined {
  return MEDIA_KINDS.get(displayName)
}

/** Whether the documents that the tool wrote are handed to the user. */
export function showsOutputDocuments(displayName: string): boolean {
  return WITH_DOCUMENTS.has(displayName)
}

/** Whether files that the tool merely looked at are its result. */
export function keepsViewedFiles(displayName: string): boolean {
  return MEDIA_KINDS.has(displayName) || displayName === 'remove_background' || displayName === 'save_image'
}
