/** Tells the user that what they asked for didn't happen, and the log why. */
export function useRefusalToast() {
  const toast = useToast()
  return (title: string, log: string, failure: unknown, description?: string) => {
    console.error(log, failure)
    toast.add({ title, description, color: 'error', icon: 'i-lucide-triangle-alert' })
  }
}
