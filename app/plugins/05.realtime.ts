import { connectRealtime } from '~/composables/shell/useEcho'

/** The page's one connection to the realtime server. Without it everything works, only later. */
export default defineNuxtPlugin({
  name: 'echo',
  parallel: true,
  async setup() {
    const echo = useRuntimeConfig().public.reverbKey ? await connectRealtime() : undefined
    return { provide: { echo } }
  },
})
