/**
 * Holds the profile that the whole app shares, starting from a signed-out one. Other composables
 * read it to choose the bearer token, to decide whether to listen for the user's events and
 * whether to save a choice in the profile.
 */
export type Locale = 'ru' | 'en'

/** The signed-in profile with its feature flags; in view mode nobody is signed in. */
export interface UserState {
  /**
   * 0 until somebody is signed in; `listenAsUser` takes that as nobody.
   */
  id: number
  name: string
  email: string | null
  phone: string | null
  avatar: string | null
  avatar_url: string | null
  domain: string
  ref: string
  created_at: string
  /**
   * Wins over `is_guest`: while it is true, API calls carry an empty token.
   */
  view_mode: boolean
  is_guest: boolean
  is_mobile_app: boolean
  package: Record<string, unknown> | null
  organization: Record<string, unknown> | null
  gallery_enabled: boolean
  apps_enabled: boolean
  own_assistants_enabled: boolean
  pricing_page: boolean
  balance_packages_available: boolean
  has_payments: boolean
  sign_in_notice: boolean
  name_prompt: boolean
  address_by_name: boolean
  adult_content: boolean
  personas_enabled: boolean
  appearance: Record<string, unknown> | null
  experiments: Record<string, unknown>
  locale: Locale | null
  balance: { text: number; image: number }
  initialized: boolean
}

/**
 * All callers get the same state by its key; the default is built only when there is none yet.
 */
export function useUserState() {
  return useState<UserState>('userState', signedOut)
}

/**
 * A function rather than a constant, so nested objects such as `balance` are new for each state.
 */
function signedOut(): UserState {
  return {
    id: 0, name: '', email: null, phone: null, avatar: null, avatar_url: null, domain: '', ref: '', created_at: '',
    view_mode: true, is_guest: false, is_mobile_app: false, package: null, organization: null,
    gallery_enabled: true, apps_enabled: true, own_assistants_enabled: true, pricing_page: true,
    balance_packages_available: false, has_payments: false, sign_in_notice: false, name_prompt: false,
    address_by_name: true, adult_content: false, personas_enabled: false,
    appearance: null, experiments: {}, locale: null, balance: { text: 0, image: 0 }, initialized: false,
  }
}
