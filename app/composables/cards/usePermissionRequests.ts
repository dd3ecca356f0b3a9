import { useDevicesStore } from '~/stores/devices'
import { permissionQuestion } from '~/utils/cards/permission'
import type { PermissionRequest } from '~/utils/chat/records'

/** What the assistant asks leave for, in words for both designs. */
export function usePermissionRequests(requests: () => PermissionRequest[]) {
  const { t } = useI18n()
  const devices = useDevicesStore()
  const folderName = (id: string) => devices.computers.flatMap(({ workspaces }) => workspaces).find((folder) => folder.id === id)?.name
  return computed(() => permissionQuestion(requests(), t, folderName))
}
