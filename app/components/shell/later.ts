import RestingOrb from '~/components/shell/RestingOrb.vue'

// What the first screen can do without. It is fetched while nothing else happens, so that it is there when the service is not.
const laterScreens = {
  toaster: () => import('~/components/shell/Toaster.vue'),
  servicePause: () => import('~/components/shell/ServicePause.vue'),
  serviceUnavailable: () => import('~/components/shell/ServiceUnavailable.vue'),
}

/** The page doesn't wait for these. */
export const LaterToaster = defineAsyncComponent({ loader: laterScreens.toaster, suspensible: false })
export const LaterPopups = defineAsyncComponent({ loader: () => import('~/components/kit/PopupLayer.vue'), suspensible: false })
export const LaterSnow = defineAsyncComponent({ loader: () => import('~/components/look/SnowLayer.vue'), suspensible: false })
export const LaterGarland = defineAsyncComponent({ loader: () => import('~/components/look/GarlandLayer.vue'), suspensible: false })
export const LaterNewYearMoment = defineAsyncComponent({ loader: () => import('~/components/look/NewYearMoment.vue'), suspensible: false })

export const LaterServicePause = defineAsyncComponent(laterScreens.servicePause)
export const LaterServiceUnavailable = defineAsyncComponent(laterScreens.serviceUnavailable)

export function fetchLaterScreens(): void {
  onNuxtReady(() => { for (const load of Object.values(laterScreens)) load().catch(() => {}) })
}

/** The mascot: until it is there, and without it, the orb rests. */
export const LaterOrb = defineAsyncComponent({
  loader: () => import('~/components/look/AssistantOrb.vue'),
  loadingComponent: RestingOrb,
  errorComponent: RestingOrb,
  delay: 0,
})
