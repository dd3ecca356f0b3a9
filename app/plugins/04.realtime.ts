import { connectRealtime } from '~/composables/service/realtime'

/** The page's one connection to the realtime server. Without it everything works, only later: nothing waits for it. */
export default defineNuxtPlugin({
  name: 'echo',
  setup: () => ({ provide: { echo: useRuntimeConfig().public.reverbKey ? connectRealtime() : undefined } }),
})
