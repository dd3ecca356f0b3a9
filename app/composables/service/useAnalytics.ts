/** Where screens tell of visits and goals. The app counts neither. */
export function useAnalytics() {
  return {
    hit: (_url: string, _options?: Record<string, unknown>) => {},
    goal: (_name: string, _params?: Record<string, unknown>) => {},
  }
}
