import { useBranding } from '~/composables/assistants/useBranding'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useAppStore } from '~/stores/app'

const LONGEST_IN_DISCLAIMER = 24

/** How the interface calls itself and its mascot: by the app's own name, or by that of another domain's brand. */
export function useBrandNaming() {
  const domain = useDomainConfig()
  const app = useAppStore()
  const { title } = useBranding()
  const { $i18n: { t } } = useNuxtApp()

  const main = computed(() => domain.value?.app.is_main !== false)
  const own = (key: string, elsewhere: string) => t(`home.brand.${main.value ? key : elsewhere}`)

  return {
    main,
    name: computed(() => title.value ?? (main.value ? 'vesk' : app.title)),
    who: computed(() => main.value ? t('home.brand.vesk') : app.title),
    disclaimer: computed(() => !main.value && app.title.length <= LONGEST_IN_DISCLAIMER ? app.title : own('vesk', 'assistant')),
    /** The cases that Russian sentences need. */
    mascot: computed(() => ({ name: own('vesk', 'mascot'), of: own('veskOf', 'mascotOf'), by: own('veskBy', 'mascotBy') })),
    defaultTheme: computed(() => own('vesk', 'standardTheme')),
  }
}
