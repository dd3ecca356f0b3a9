import { reloadAfterUpdate } from '~/composables/shell/reloadAfterUpdate'
import { isUpdateError } from '~/utils/shell/error-text'

/** A page whose files an update has replaced opens with the new interface. */
export default defineNuxtPlugin(() => {
  useRouter().onError((error, to) => {
    if (isUpdateError(error) && !reloadAfterUpdate(to.fullPath)) showError(error)
  })
})
