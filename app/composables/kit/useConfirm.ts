export interface Question {
  title: string
  text?: string
  /** The answer that goes on: "Удалить группу". */
  confirm: string
  cancel?: string
  danger?: boolean
}

/** Shown one after another by the popup layer. */
export const openQuestions = shallowRef<(Question & { answer: (isSure: boolean) => void })[]>([])

/** `if (await confirm({ title, confirm: … })) …` asks in a dialog. Who goes away has not confirmed. */
export function useConfirm() {
  const scope = new AbortController()
  onScopeDispose(() => scope.abort())

  return (question: Question) => new Promise<boolean>((resolve) => {
    const asked = {
      ...question,
      answer(isSure: boolean) {
        openQuestions.value = openQuestions.value.filter((other) => other !== asked)
        resolve(isSure)
      },
    }
    openQuestions.value = [...openQuestions.value, asked]
    scope.signal.addEventListener('abort', () => asked.answer(false))
  })
}
