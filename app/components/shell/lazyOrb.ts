import RestingOrb from '~/components/shell/RestingOrb.vue'

/** The mascot on screens that also show while nothing can be loaded: until it is there, and without it, the orb rests. */
export const LazyOrb = defineAsyncComponent({
  loader: () => import('~/components/look/AssistantOrb.vue'),
  loadingComponent: RestingOrb,
  errorComponent: RestingOrb,
  delay: 0,
})
